import * as MessageTextLimit from '../../../core/message_text_limit';
import { type Unsubscribe, ValueNotifier } from '../../../core/notifier';
import { nowMs } from '../../../core/time_stamp_util';
import type { ChannelMemberDirectory } from '../../../data/channels/channel_member_directory';
import * as SessionGovernor from '../../../data/link/session_governor';
import type {
  MediaCaptureGateway,
  PickedMediaFile,
} from '../../../data/media/media_capture_gateway';
import { MentionRegistry } from '../../../data/messages/mention_rule';
import type { Message } from '../../../protocol/message';
import type { ChatPageSeam } from '../chat_page_seam';
import { messageKeyOf } from '../model/chat_row_list';
import type { ChatViewController } from '../model/chat_view_controller';
import type { DraftExtras, StagedImage } from './draft_extras';
import type { KeptDrafts, PickedMention } from './kept_drafts';
import { MentionChoice } from './mention_choice';
import { MessageInput } from './message_input';
import type { OpenComposer, RefusedMessages } from './refused_messages';
import { VoiceRecording } from './voice_recording';

export interface ComposerSetup {
  readonly chat: ChatViewController;
  readonly page: ChatPageSeam;
  readonly drafts: KeptDrafts;
  readonly refused: RefusedMessages;
  readonly extras: DraftExtras;
  readonly members: ChannelMemberDirectory;
  readonly gateway: MediaCaptureGateway;
  readonly governor: Pick<SessionGovernor.SessionGovernor, 'stop'>;
}

/** What went with a message, to be had back if the server refuses it. */
interface SentExtras {
  readonly mentions: readonly PickedMention[];
  readonly replyTarget?: Message;
  readonly image?: PickedMediaFile;
}

/** What the member is about to send to one chat, and everything that the composer does with it. */
export class ComposerState {
  readonly input = new MessageInput(() => this.mentionChoice.enter(() => this.send()));
  /** Those that were picked; their names stand out in the text. */
  readonly mentions = new ValueNotifier<readonly PickedMention[]>([]);
  readonly mentionChoice: MentionChoice;
  readonly staged: ValueNotifier<readonly StagedImage[]>;
  readonly voiceMode = new ValueNotifier(false);
  readonly recording: VoiceRecording;
  /** An agent has been told to stop and has not answered. */
  readonly stopping = new ValueNotifier(false);

  readonly #setup: ComposerSetup;
  readonly #noted: OpenComposer;
  readonly #memberId: string | undefined;
  readonly #sent = new Map<string, SentExtras>();
  /** All that is written, where the member only took it over. */
  #added?: string;
  #live = false;

  constructor(setup: ComposerSetup) {
    this.#setup = setup;
    const { chat, page, drafts, extras, members, gateway } = setup;
    this.#memberId = chat.memberId;
    this.staged = extras.imagesOf(chat.channelId);
    this.mentionChoice = new MentionChoice({
      input: this.input,
      isGroup: () => chat.header.value?.isGroup ?? false,
      memberId: () => chat.memberId,
      channelId: chat.channelId,
      members,
      onPicked: (mention) => {
        const others = this.mentions.value.filter(({ name }) => name !== mention.name);
        this.mentions.value = [...others, mention];
      },
    });
    this.recording = new VoiceRecording({
      gateway,
      nowMs,
      onFailure: (text) => {
        if (this.#live) page.hint(text);
      },
      onRecorded: (sound) => {
        if (this.#isOwn && chat.writing.sendVoice(sound) && this.#live) page.sendToBottom();
      },
    });
    this.#noted = {
      channelId: chat.channelId,
      takeBack: (refused, mentions) => this.#takeBack(refused, mentions),
    };
    this.#takeDraft();
    this.input.text.listen((_, before) => {
      this.#keepDraft();
      if (!before && this.#live) chat.history.followSession();
    });
    this.mentions.listen(() => this.#keepDraft());
    void drafts.loaded.then(() => this.#takeDraft());
  }

  /** The composer is on screen, until what is returned is called. */
  start(): Unsubscribe {
    this.#live = true;
    // The server may have refused a message since this was made.
    this.#takeDraft();
    const stops = [this.#setup.refused.noteComposer(this.#noted), this.#followQuoted()];
    return () => {
      this.#live = false;
      this.saveDraft();
      for (const stop of stops) stop();
      this.mentionChoice.end();
      this.recording.cancel();
    };
  }

  // What the page asks

  /** Puts the text below what is written, the caret at its end, and takes the focus. */
  addText(text: string): void {
    this.voiceMode.value = false;
    const { value } = this.input.text;
    // One that was offered before and not touched since is still offered where it was.
    const start = value === this.#added ? 0 : value.length;
    this.#added = start === 0 ? text : undefined;
    this.mentions.value = [...this.#mentionsOfSent(text), ...this.mentions.value];
    this.input.type(start === 0 ? text : `\n${text}`, start, value.length);
  }

  /** The same with words of the member's own, which are the chat's draft at once. */
  editText(text: string): void {
    this.addText(text);
    this.saveDraft();
  }

  focus(): void {
    this.voiceMode.value = false;
    this.input.focus();
  }

  /** Shows what is written as the chat's draft in the conversation list, and to the page that comes next. */
  saveDraft(): void {
    const { chat, refused } = this.#setup;
    if (this.#isOwn && refused.isNewest(this.#noted)) {
      chat.writing.saveDraft(this.input.text.value);
    }
  }

  // Sending

  send(): void {
    const { chat, page } = this.#setup;
    const text = this.input.text.value.trim();
    if (MessageTextLimit.isTooLong(text)) {
      page.hint('消息太长，最多 8 万字，可以改成发文件');
      return;
    }
    const mentions = this.mentions.value;
    const replyTarget = page.replyTarget.value;
    const words = { text, mentions: idsIn(text, mentions), replyToId: replyTarget?.id };
    const [first, ...others] = this.staged.value;
    const localId = first ? chat.writing.sendImage(first.image, words) : chat.writing.send(words);
    if (!localId) return;
    this.#sent.set(localId, { mentions, replyTarget, image: first?.image });
    for (const { image } of others) {
      const id = chat.writing.sendImage(image);
      if (id) this.#sent.set(id, { mentions: [], image });
    }
    this.staged.value = [];
    this.clearText();
    if (replyTarget) page.setReplyTarget(undefined);
    page.sendToBottom();
  }

  clearText(): void {
    this.mentions.value = [];
    this.input.set('');
    this.saveDraft();
  }

  /** Lets the member choose a picture, or take one, that goes with the next message. */
  async stageImage(camera: boolean): Promise<void> {
    const { file, error } = await this.#setup.gateway.pickImage(camera);
    if (file) this.#stage(file);
    if (!this.#live) return;
    if (error) this.#setup.page.hint(error);
    // Where a finger is held to speak, there is no button to send it.
    if (file) this.voiceMode.value = false;
  }

  unstage(id: string): void {
    this.staged.value = this.staged.value.filter((staged) => staged.id !== id);
  }

  // Voice

  toggleVoiceMode(): void {
    if (this.recording.state.value) return;
    this.mentionChoice.hide();
    this.voiceMode.value = !this.voiceMode.value;
    if (!this.voiceMode.value) this.input.focus();
  }

  // Agents at work

  /** Ends an agent's work for this chat; `choose` asks whose, where several may be at work. */
  async stopWork(choose: () => Promise<string | undefined>): Promise<void> {
    const { chat, page, governor } = this.#setup;
    const [first] = chat.stopTargetIds();
    if (!first || this.stopping.value) return;
    const agentId = chat.isDm ? first : await choose();
    if (!agentId || !this.#live) return;
    this.stopping.value = true;
    const outcome = await governor.stop(agentId, chat.channelId);
    this.stopping.value = false;
    if (!this.#live) return;
    page.hint(SessionGovernor.feedbackText('stop', outcome), { ok: outcome.kind === 'done' });
  }

  /** Nobody else has signed in since: a draft is not theirs to see. */
  get #isOwn(): boolean {
    return this.#setup.chat.memberId === this.#memberId;
  }

  #takeDraft(): void {
    const { chat, drafts } = this.#setup;
    const text = chat.writing.initialDraft;
    if (!text || this.input.text.value) return;
    const kept = drafts.draftOf(chat.channelId);
    if (kept?.text === text) this.mentions.value = kept.mentions;
    this.input.set(text);
  }

  #keepDraft(): void {
    const { chat, drafts } = this.#setup;
    const draft = { text: this.input.text.value, mentions: this.mentions.value };
    if (this.#isOwn) drafts.keep(chat.channelId, draft);
  }

  #stage(image: PickedMediaFile): void {
    this.#setup.extras.stage(this.staged, image);
  }

  /** Once the quoted message is recalled, nothing is left to quote. */
  #followQuoted(): Unsubscribe {
    const { chat, page } = this.#setup;
    let endOfRow: Unsubscribe | undefined;
    const follow = () => {
      endOfRow?.();
      const { id = '', status } = page.replyTarget.value ?? {};
      // One that was recalled before can be quoted all the same.
      const row = status === 'recalled' ? undefined : chat.messageRows.get(messageKeyOf(id));
      const look = () => {
        if (row?.value.recallText) page.setReplyTarget(undefined);
      };
      endOfRow = row?.listen(look);
      look();
    };
    const end = page.replyTarget.listen(follow);
    follow();
    return () => {
      end();
      endOfRow?.();
    };
  }

  /** Whom the member mentioned when they sent the text. */
  #mentionsOfSent(text: string): readonly PickedMention[] {
    const { keys, messageRows } = this.#setup.chat;
    // Asking for a row builds it: not for the whole conversation.
    const sent = keys.value
      .filter((key) => messageRows.messageOf(key)?.text === text)
      .map((key) => messageRows.get(key)?.value)
      .find((vm) => vm?.senderKind === 'me');
    return sent?.mentionIds.map((id, i) => ({ id, name: sent.mentionNames[i] ?? '' })) ?? [];
  }

  /** The server refused a message, and it has left the chat: the member has its words back. */
  #takeBack({ id, text, media, replyTo }: Message, known: readonly PickedMention[]): boolean {
    const { page, chat } = this.#setup;
    // Where nothing can be written, nobody would see them.
    if (chat.blockedText.value !== undefined) return false;
    const quoted = replyTo && chat.messageRows.messageOf(messageKeyOf(replyTo.id));
    const sent = this.#sent.get(id) ?? { mentions: known, replyTarget: quoted };
    const { mentions, replyTarget, image }: SentExtras = sent;
    if (media && !image) return false;
    this.#sent.delete(id);
    this.mentions.value = [...mentions, ...this.mentions.value];
    if (text) this.input.append(text);
    if (image) this.#stage(image);
    if (replyTarget && !page.replyTarget.value) page.setReplyTarget(replyTarget);
    return true;
  }
}

function idsIn(text: string, mentions: readonly PickedMention[]): readonly string[] {
  const registry = new MentionRegistry();
  for (const { name, id } of mentions) registry.register(name, id);
  return registry.collect(text);
}
