/*
 * Carries out one chosen menu action on one message, through the collaborators handed in at
 * construction. `run` passes the action either straight to the page or to the chat's writing, or
 * to a private method that awaits the work and turns its outcome into a hint. The four file
 * actions share `#withFile`, which sees to it that the file is cached before it is used. Nothing
 * but the setup is kept between runs.
 */
import * as FailText from '../../../core/fail_text';
import type { AttachmentCache } from '../../../data/media/attachment_cache';
import type { MediaActionResult } from '../../../data/media/attachment_media_gateway';
import type { Message, MessageMedia } from '../../../protocol/message';
import type { KelvoOverlays } from '../../../widgets/overlays/kelvo_overlays';
import type { ChatPageSeam } from '../chat_page_seam';
import type { ChatMessageAction } from '../model/chat_message_menu_rule';
import type { ChatOfRows } from './message_views';

interface MessageActionsSetup {
  chat: Pick<ChatOfRows, 'peerId' | 'sessionProjectName' | 'displayNameOf' | 'writing'>;
  page: Pick<ChatPageSeam, 'hint' | 'setReplyTarget'>;
  overlays: Pick<KelvoOverlays, 'confirmDanger'>;
  recalls: {
    recall(message: Message): Promise<void>;
    rollBack(message: Message): Promise<{ readonly recalledCount: number }>;
  };
  cache: Pick<
    AttachmentCache,
    'statusOf' | 'download' | 'exportCached' | 'shareCached' | 'openCached'
  >;
  clipboard: Pick<Clipboard, 'writeText'>;
  /** Lets the member choose the other chat; whether the message went there. */
  forward(message: Message): Promise<boolean>;
}

/** What the member can do with a message. Each action tells the member of its failure itself. */
export class MessageActions {
  readonly #setup: MessageActionsSetup;

  constructor(setup: MessageActionsSetup) {
    this.#setup = setup;
  }

  async run(action: ChatMessageAction, message: Message): Promise<void> {
    const { chat, page, cache } = this.#setup;
    switch (action) {
      case 'copy':
        return this.#copy(message);
      case 'quote':
        return page.setReplyTarget(message);
      case 'forward':
        return this.#forward(message);
      case 'recall':
        return this.#recall(message);
      case 'rollback':
        return this.#rollBack(message);
      case 'saveToAlbum':
        return this.#withFile(
          message,
          ({ url, mime }) => cache.exportCached(url, mime || 'image/*'),
          '已保存到相册',
        );
      case 'share':
        return this.#withFile(message, ({ url, mime }) => cache.shareCached(url, mime));
      case 'saveAs':
        return this.#withFile(message, ({ url, mime }) => cache.exportCached(url, mime));
      case 'open':
        return this.#withFile(message, ({ url, mime }) => cache.openCached(url, mime));
      case 'delete':
        return chat.writing.discard(message.id);
    }
  }

  async #copy({ text }: Message): Promise<void> {
    const { clipboard, page } = this.#setup;
    try {
      // Success stays silent; only a rejected write leads to a hint.
      await clipboard.writeText(text);
    } catch {
      page.hint('复制失败');
    }
  }

  async #forward(message: Message): Promise<void> {
    const { forward, page } = this.#setup;
    // `false` means that the message went nowhere, so nothing is announced.
    if (await forward(message)) page.hint('已转发', { ok: true });
  }

  /** The row changes when the server tells everybody. */
  async #recall(message: Message): Promise<void> {
    const { recalls, page } = this.#setup;
    try {
      await recalls.recall(message);
    } catch (error) {
      // Words found in the error win over the general ones: a refusal by the server shows its own
      // text, a bare `new Error()` shows '撤回失败'.
      page.hint(FailText.wordsOf(error) ?? '撤回失败');
    }
  }

  async #rollBack(message: Message): Promise<void> {
    const { chat, overlays, recalls, page } = this.#setup;
    // '对方' serves twice, for a chat without a peer and as the fallback handed to `displayNameOf`.
    const peer = chat.peerId === undefined ? '对方' : chat.displayNameOf(chat.peerId, '对方');
    // Without a project name the dialog leaves out the remark that limits the rollback to the
    // current session.
    const project = chat.sessionProjectName;
    const agreed = await overlays.confirmDanger({
      title: '回滚到此处？',
      message: (
        <>
          将把这条消息之后的全部记录批量撤回
          {project && (
            <>
              （仅当前会话「<b>{project}</b>」内）
            </>
          )}
          ，并把 <b>{peer}</b> 的会话上下文重置回这个时点。此操作不可恢复。
        </>
      ),
      confirmLabel: '回滚',
    });
    // Up to here nothing has been changed, so a refusal ends without a hint.
    if (!agreed) return;
    try {
      const { recalledCount } = await recalls.rollBack(message);
      // A count of 0 is a success as well, only worded differently; 3 gives '已回滚，撤回 3 条消息'.
      const result =
        recalledCount < 1
          ? '已回滚（此后没有需要撤回的消息）'
          : `已回滚，撤回 ${recalledCount} 条消息`;
      page.hint(result, { ok: true });
    } catch (error) {
      page.hint(FailText.wordsOf(error) ?? '回滚失败');
    }
  }

  /** Fetches the message's file first if it is not on the device. */
  async #withFile(
    { media }: Message,
    act: (media: MessageMedia) => Promise<MediaActionResult>,
    done?: string,
  ): Promise<void> {
    const { cache, page } = this.#setup;
    // A message without media ends here silently, with neither download nor hint.
    if (!media) return;
    // Any status but 'cached' leads to a download, because the actions passed in work on the
    // cached copy by its url.
    if (cache.statusOf(media.url) !== 'cached') {
      const fetched = await cache.download(media.url, media.name ?? '');
      // `||` and not `??`, since a failure may carry an empty message: `''` then shows '下载失败'
      // instead of a blank hint. The return keeps `act` from running without the file.
      if (!fetched.ok) return page.hint(fetched.message || '下载失败');
    }
    const result = await act(media);
    // Of the callers only `saveToAlbum` passes `done`; sharing, saving elsewhere and opening end
    // silently when they succeed.
    if (!result.ok) page.hint(result.message || '操作失败');
    else if (done) page.hint(done, { ok: true });
  }
}
