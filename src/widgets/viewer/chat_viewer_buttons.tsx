import type { ReactNode } from 'react';
import { useOwned } from '../../core/use_owned';
import { useProvider } from '../../core/use_provider';
import { useValue } from '../../core/use_value';
import * as DataProviders from '../../data/data_providers';
import { Pressable } from '../../motion/pressable';
import type { MessageMedia } from '../../protocol/message';
import { useDuoTopBar } from '../duo/duo_top_bar';
import { DuoTopBarMotion } from '../duo/duo_top_bar_motion';
import { KelvoGlassSurface } from '../glass/glass_surface';
import { ChatIcon } from '../icons/chat_icon';
import { KelvoSpinLoader } from '../loaders/spin_loader';
import { useToast } from '../overlays/overlay_context';
import { useOverlayFrame } from '../overlays/overlay_frame';
import { ChatViewerActions } from './chat_viewer_actions';
import styles from './chat_viewer_buttons.module.css';

const edge = 16;
const button = 44;

/** What stands over a picture that fills the screen: the way out, and what can be done with `media`. */
export function ChatViewerButtons({
  media,
  onClose,
}: {
  /** Undefined while the picture is only on this device. */
  media: MessageMedia | undefined;
  onClose: () => void;
}) {
  const { left, right, bottom } = useOverlayFrame();
  const bar = useDuoTopBar({ barHeight: button, leadPad: left + edge + button });
  return (
    <>
      <DuoTopBarMotion layout={bar}>
        <div style={{ marginLeft: left + edge }}>
          <GlassButton label="关闭" testId="viewer-close" onClick={onClose}>
            <ChatIcon kind="close" size={20} />
          </GlassButton>
        </div>
      </DuoTopBarMotion>
      {media && (
        <div
          className={styles.actions}
          style={{ left: left + edge, right: right + edge, bottom: bottom + 8 }}
        >
          <Actions media={media} />
        </div>
      )}
    </>
  );
}

function Actions({ media }: { media: MessageMedia }) {
  const setup = { media, cache: useProvider(DataProviders.attachmentCache), toast: useToast() };
  const actions = useOwned(() => new ChatViewerActions(setup));
  const isSaving = useValue(actions.saving);
  const isSharing = useValue(actions.sharing);
  return (
    <>
      <GlassButton label="分享" testId="viewer-share" onClick={() => void actions.share()}>
        {isSharing ? <KelvoSpinLoader size={18} /> : <ChatIcon kind="share" size={20} />}
      </GlassButton>
      <GlassButton label="保存到相册" testId="viewer-save" onClick={() => void actions.save()}>
        {isSaving ? <KelvoSpinLoader size={18} /> : <ChatIcon kind="download" size={20} />}
      </GlassButton>
    </>
  );
}

export function GlassButton({
  label,
  testId,
  onClick,
  children,
}: {
  label: string;
  testId: string;
  onClick: () => void;
  children: ReactNode;
}) {
  return (
    <Pressable
      kind="chrome"
      foreground
      className={styles.button}
      data-testid={testId}
      aria-label={label}
      onClick={onClick}
    >
      <KelvoGlassSurface glassKind="clear" radius={button / 2} className={styles.face}>
        {children}
      </KelvoGlassSurface>
    </Pressable>
  );
}
