import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import type { AttachmentCache } from '../../../data/media/attachment_cache';
import { Pressable } from '../../../motion/pressable';
import { KelvoChatAvatar } from '../../../widgets/chat_row/chat_avatar';
import { ChatAvatarImage } from '../../../widgets/chat_row/chat_avatar_image';
import { KelvoTag } from '../../../widgets/controls/tag';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import { useOverlayHost } from '../../../widgets/overlays/overlay_context';
import { overlayFrameOf } from '../../../widgets/overlays/overlay_frame';
import type { ChatStopTargetVm } from '../model/chat_item_vms';
import styles from './stop_sheet.module.css';

/** Asks the member which of the agents is meant; gives its id, or undefined when they leave it. */
export function useAgentChoice() {
  const overlays = useOverlays();
  const cache = useProvider(DataProviders.attachmentCache);
  const { metrics } = useOverlayHost();
  return (title: string, agents: readonly ChatStopTargetVm[]): Promise<string | undefined> => {
    const { pad, width, height } = overlayFrameOf(metrics.value);
    // Beside the send button.
    const anchor = new DOMRect(width - 60, height - 120, 38, 38);
    return overlays.showSheet<string>(
      (page, isPopover) => (
        <AgentChoice
          title={title}
          agents={agents}
          cache={cache}
          isPopover={isPopover}
          onPick={(agentId) => page.pop(agentId)}
          onClose={() => page.pop()}
        />
      ),
      { preferPopover: pad, anchor },
    );
  };
}

function AgentChoice({
  title,
  agents,
  cache,
  isPopover,
  onPick,
  onClose,
}: {
  title: string;
  agents: readonly ChatStopTargetVm[];
  cache: AttachmentCache;
  isPopover: boolean;
  onPick: (agentId: string) => void;
  onClose: () => void;
}) {
  return (
    <div className={styles.choice} data-popover={isPopover || undefined}>
      <div className={styles.head}>
        {!isPopover && (
          <Pressable kind="chrome" className={styles.close} aria-label="关闭" onClick={onClose}>
            <KelvoLineIcon kind="x" size={20} />
          </Pressable>
        )}
        <h2>{title}</h2>
      </div>
      <div className={styles.agents}>
        {agents.map(({ agentId, name, accent, glyph, avatarUrl, detail }) => (
          <Pressable
            key={agentId}
            kind="chrome"
            className={styles.agent}
            onClick={() => onPick(agentId)}
          >
            <KelvoChatAvatar
              kind="agent"
              accent={accent}
              glyph={glyph}
              size={32}
              image={avatarUrl && <ChatAvatarImage cache={cache} avatar={avatarUrl} />}
            />
            <span className={styles.words}>
              <span className={styles.name}>
                <span>{name}</span>
                <KelvoTag label="Agent" />
              </span>
              {detail && <span className={styles.detail}>{detail}</span>}
            </span>
          </Pressable>
        ))}
      </div>
    </div>
  );
}
