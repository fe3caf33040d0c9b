/*
 * Turns a choice between agents into a promise. The hook collects the overlay tools while a
 * component renders and returns a function to call later, which opens a sheet or popover with one
 * row for each agent. A tapped row sends its id up through onPick, and popping the page with that
 * id settles the promise.
 */
import { FaceAvatar } from '../../../widgets/chat_row/person_avatar';
import { KelvoTag } from '../../../widgets/controls/tag';
import { type SheetOptions, useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import { useOverlayHost } from '../../../widgets/overlays/overlay_context';
import { overlayFrameOf } from '../../../widgets/overlays/overlay_frame';
import type { ChatStopTargetVm } from '../model/chat_item_vms';
import { ChatSwitchGroup, ChatSwitchHead, ChatSwitchRow } from './chat_switch_views';
import styles from './switch_sheet.module.css';

/** Asks the member which of the agents is meant; gives its id, or undefined when they leave it. */
export function useAgentChoice() {
  const overlays = useOverlays();
  // Only the metrics object is taken at render; its value is read when the sheet is asked for, so
  // the popover preference fits the frame of that moment.
  const { metrics } = useOverlayHost();
  return (
    title: string,
    agents: readonly ChatStopTargetVm[],
    sheet: Pick<SheetOptions, 'anchor' | 'glassKind'>,
  ): Promise<string | undefined> =>
    overlays.showSheet<string>(
      (page, popover) => (
        <AgentChoice
          title={title}
          agents={agents}
          popover={popover}
          onPick={(agentId) => page.pop(agentId)}
        />
      ),
      { ...sheet, preferPopover: overlayFrameOf(metrics.value).pad },
    );
}

function AgentChoice({
  title,
  agents,
  popover,
  onPick,
}: {
  title: string;
  agents: readonly ChatStopTargetVm[];
  /**
   * The form that showSheet reports to its builder, handed on to head and rows alike.
   */
  popover: boolean;
  onPick: (agentId: string) => void;
}) {
  return (
    <div className={styles.sheet}>
      <ChatSwitchHead title={title} popover={popover} />
      <div className={styles.scroll}>
        <ChatSwitchGroup popover={popover}>
          {agents.map(({ agentId, name, accent, glyph, avatarUrl, detail }) => (
            <ChatSwitchRow
              key={agentId}
              leading={<FaceAvatar face={{ isAgent: true, accent, glyph, avatarUrl }} size={32} />}
              title={name}
              tag={<KelvoTag label="Agent" />}
              subtitle={detail}
              onClick={() => onPick(agentId)}
            />
          ))}
        </ChatSwitchGroup>
      </div>
    </div>
  );
}
