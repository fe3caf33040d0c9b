/*
 * Builds the dialog that asks before something is shared to a chat, with the chat at the top and a
 * preview below. A batch is followed while the dialog is open, and confirming it merely checks
 * that the member can still write there; the sending is left to the caller. A single message is
 * forwarded by the dialog's own action. The preview takes its form from the entries: one text,
 * link or file is shown as such, anything else as thumbnails with a summary.
 */
import { useEffect } from 'react';
import type { ValueListenable } from '../../core/notifier';
import { useValue } from '../../core/use_value';
import type { ChannelRepository } from '../../data/channels/channel_repository';
import type { ChannelWindow } from '../../data/channels/channel_window';
import type { ShareBatch } from '../../data/share_in/share_batch';
import type { ShareEntry } from '../../data/share_in/share_item_rule';
import * as ShareItemRule from '../../data/share_in/share_item_rule';
import { usePage } from '../../motion/pages/page_context';
import type { ChatRowVm } from '../../widgets/chat_row/chat_row_vm';
import type { AvatarPicture } from '../../widgets/chat_row/group_mosaic';
import { RowAvatar } from '../../widgets/chat_row/row_avatar';
import { KelvoTag } from '../../widgets/controls/tag';
import type { KelvoOverlays } from '../../widgets/overlays/kelvo_overlays';
import { ChatFileTile } from '../chat/media/chat_file_tile';
import styles from './share_confirm.module.css';
import { ShareReasonLine } from './share_preview';
import { entryOf, forward, type ShareSendSource } from './share_send_source';
import { ShareThumb } from './share_thumb';

interface ShareToConfirm {
  readonly vm: ChatRowVm;
  readonly picture: AvatarPicture;
  readonly source: ShareSendSource;
  readonly channels: Pick<ChannelRepository, 'channelOf' | 'hasLeft'>;
  readonly channelWindow: Pick<ChannelWindow, 'ensure'>;
}

/** Asks before anything goes to the conversation. A message is forwarded from here; true once it is. */
export function confirmShare(
  overlays: KelvoOverlays,
  { vm, picture, source, channels, channelWindow }: ShareToConfirm,
): Promise<boolean> {
  const head = <Head vm={vm} picture={picture} />;
  if (source.kind === 'batch') {
    const { channelId } = vm;
    const isListed = () => channels.channelOf(channelId) !== undefined;
    // Noted when the dialog is built, to be compared at the confirmation. A chat that was not
    // listed to begin with is not refused for being absent from the list; for it `hasLeft` alone
    // decides.
    const wasListed = isListed();
    return overlays.confirmObject({
      head,
      preview: <BatchContent batch={source.batch} />,
      // The member may have been removed meanwhile: what is sent there would be lost.
      async run() {
        // The news of it may have got lost. A chat that another device has deleted comes back.
        if (wasListed && !isListed()) await channelWindow.ensure([channelId]);
        // Must come after the `ensure` above, which may have brought the chat back. Listed before,
        // missing now and still missing afterwards counts as out, and the text is returned; a chat
        // that has come back gives undefined, unless `hasLeft` says otherwise.
        const isOut = channels.hasLeft(channelId) || (wasListed && !isListed());
        return isOut ? '你已不在该群聊，无法发送消息' : undefined;
      },
    });
  }
  return overlays.confirmObject({
    head,
    preview: <Content entries={[entryOf(source.message)]} hidden={0} />,
    // Unlike the check for a batch, this does the work itself.
    run: () => forward(source, vm.channelId),
  });
}

function Head({ vm, picture }: { vm: ChatRowVm; picture: AvatarPicture }) {
  return (
    <div className={styles.head}>
      <RowAvatar vm={vm} size={48} picture={picture} />
      <h2 className={styles.title} data-testid="share-confirm-name">
        {vm.title}
      </h2>
      {vm.isAgent && <KelvoTag label="Agent" />}
    </div>
  );
}

/** Follows the batch, which may be replaced. When nothing of it can be sent, there is nothing to ask. */
function BatchContent({ batch }: { batch: ValueListenable<ShareBatch> }) {
  const page = usePage<boolean>();
  const entries = ShareItemRule.entriesOf(useValue(batch));
  // An entry with a `block` is left out of the preview and counted instead: of 7 entries with 2
  // blocked, 5 are shown and the note speaks of 2.
  const sendable = entries.filter(({ block }) => !block);
  const isEmpty = sendable.length === 0;
  // Closing the page changes state outside this component, so it waits for an effect instead of
  // happening during the render. It answers `false`, as if the member had declined. The render
  // before it still draws the empty content once.
  useEffect(() => {
    if (isEmpty) page?.pop(false);
  }, [isEmpty, page]);
  return <Content entries={sendable} hidden={entries.length - sendable.length} />;
}

function Content({ entries, hidden }: { entries: readonly ShareEntry[]; hidden: number }) {
  return (
    <div className={styles.content}>
      <What entries={entries} />
      {hidden > 0 && (
        <div className={styles.hidden}>
          <ShareReasonLine text={`另有 ${hidden} 项不会发送`} />
        </div>
      )}
    </div>
  );
}

/**
 * Counts the thumbnail that lies under the number of further entries, so with a longer list four
 * are left uncovered.
 */
const mostThumbs = 5;

function What({ entries }: { entries: readonly ShareEntry[] }) {
  // Undefined unless there is exactly one entry, so none and several both go on to the thumbnails,
  // as does a single entry of another kind.
  const [only] = entries.length === 1 ? entries : [];
  if (only?.kind === 'text' || only?.kind === 'link') {
    return (
      <span className={styles.text} data-testid="share-confirm-text">
        {only.text}
      </span>
    );
  }
  if (only?.kind === 'file') return <File entry={only} />;
  // The last thumbnail is covered by the number and therefore counts among the rest. Eight entries
  // give 8 - 5 + 1 = 4: four can be seen and the fifth says +4. Five entries give 1, which shows
  // no number, since all of them fit.
  const more = entries.length - mostThumbs + 1;
  return (
    <>
      <div className={styles.thumbs}>
        {entries.slice(0, mostThumbs).map((entry, i) => (
          <span key={entry.at} className={styles.thumb}>
            <ShareThumb entry={entry} size={44} />
            {more > 1 && i === mostThumbs - 1 && (
              <span className={styles.more} data-testid="share-confirm-more">
                +{more}
              </span>
            )}
          </span>
        ))}
      </div>
      <p className={styles.summary}>{ShareItemRule.summaryOf(entries)}</p>
    </>
  );
}

/**
 * Used for a file that is shared alone; among several entries a file appears as a thumbnail like
 * the others.
 */
function File({ entry: { mime, name, size } }: { entry: ShareEntry }) {
  return (
    <div className={styles.file} data-testid="share-confirm-file">
      <span className={styles.tile}>
        <ChatFileTile mime={mime} fileName={name} />
      </span>
      <span>
        <span className={styles.fileName}>{name}</span>
        <span className={styles.size}>{ShareItemRule.sizeLabel(size)}</span>
      </span>
    </div>
  );
}
