import { Emitter, ValueNotifier } from '../../core/notifier';
import { nowMs } from '../../core/time_stamp_util';
import type { PushOpenTarget } from '../../data/push/push_open_target';
import type { PadChat } from '../chat_list/chat_list_controller';
import type { ProjectBeside, ProjectPlace } from '../project/project_beside';
import { type HomeTab, homeTabs } from './home_tabs';

interface HomeShellSetup {
  /** What is open over the shell. */
  readonly pages: {
    readonly entries: { readonly value: readonly unknown[] };
    popAll(): void;
  };
  /** The conversation in the pane beside the list, which only a tablet shows. */
  readonly padChat: ValueNotifier<PadChat | undefined>;
  /** Whether something else stands in front of it there. */
  isPadChatCovered(): boolean;
  /** Closes that. */
  uncoverPadChat(): void;
  readonly channels: {
    channelOf(channelId: string): { readonly name: string } | undefined;
    clearMentioned(channelId: string): void;
  };
  /** Keeps the place and the draft of an open conversation for the page that takes over. */
  capture(channelId: string): void;
  /** Opens a conversation over the shell, and what was open there goes; `instant` without a movement. */
  pushChat(chat: ChatTarget, options?: { instant: boolean }): void;
  /** Opens a project over the shell. */
  pushProject(place: ProjectPlace): void;
  /** The project beside the list of them, which only a tablet shows. */
  readonly projectBeside: Pick<ProjectBeside, 'call'>;
}

interface ChatTarget {
  readonly channelId: string;
  readonly title: string;
  /** The message to show first. */
  readonly locateMessageId?: string;
  /** The member wants to see what is new, wherever they read in it. */
  readonly atNewest?: boolean;
}

/**
 * What the home shell shows, and every way by which something else opens a conversation in it: a phone shows it
 * as a page of its own, a tablet in the pane beside the list.
 */
export class HomeShellController {
  readonly tab = new ValueNotifier<HomeTab>('messages');
  /** Each tells its tab's page to scroll to the top. */
  readonly scrollToTop: Readonly<Record<HomeTab, Emitter>> = {
    messages: new Emitter(),
    contacts: new Emitter(),
    project: new Emitter(),
    me: new Emitter(),
  };
  readonly #setup: HomeShellSetup;
  #pad: boolean;

  constructor(setup: HomeShellSetup, pad: boolean) {
    this.#setup = setup;
    this.#pad = pad;
  }

  /** The member tapped a tab; on the open one that means: back to its beginning. */
  tapTab(index: number): void {
    const tab = homeTabs[index] ?? 'messages';
    const { pages } = this.#setup;
    if (tab !== this.tab.value) this.tab.value = tab;
    else if (pages.entries.value.length > 0) pages.popAll();
    else this.scrollToTop[tab].emit();
  }

  openChat(chat: ChatTarget): void {
    const { channels, padChat, uncoverPadChat, pushChat } = this.#setup;
    channels.clearMentioned(chat.channelId);
    if (this.#pad) {
      const isWish = chat.locateMessageId !== undefined || chat.atNewest;
      padChat.value = { ...chat, locateSeq: isWish ? nowMs() : 0 };
      uncoverPadChat();
    } else pushChat(chat);
  }

  /** What a tapped notification is about. */
  readonly openTarget = ({ projectId, taskId, channelId }: PushOpenTarget): void => {
    const { pages, projectBeside, pushProject } = this.#setup;
    if (projectId !== undefined) {
      if (this.#pad) {
        projectBeside.call({ projectId, taskId });
        return;
      }
      pages.popAll();
      pushProject({ projectId, taskId });
    } else if (channelId !== undefined) {
      if (this.#pad) {
        pages.popAll();
        this.onExpandToChat();
      }
      this.openChat({ channelId, title: this.#titleOf(channelId), atNewest: true });
    }
  };

  /** The conversation that something shared from another app is about to be sent to. */
  landShared(channelId: string): void {
    this.tab.value = 'messages';
    if (this.#pad) this.#setup.pages.popAll();
    this.openChat({ channelId, title: this.#titleOf(channelId) });
  }

  /** Something has opened a project in its tab, perhaps from a page over the shell. */
  readonly showProjects = (): void => {
    this.#setup.pages.popAll();
    this.tab.value = 'project';
  };

  /** A conversation is about to stand beside the list, which projects leave no room for. */
  readonly onExpandToChat = (): void => {
    if (this.tab.value === 'project') this.tab.value = 'messages';
  };

  /** The window has taken another form. A phone shows the conversation of the pane as a page, where it was. */
  changeForm(pad: boolean): void {
    if (pad === this.#pad) return;
    this.#pad = pad;
    const { padChat, isPadChatCovered, pages, capture, pushChat } = this.#setup;
    const chat = padChat.value;
    if (pad || !chat) return;
    const inSight =
      this.tab.value !== 'project' && !isPadChatCovered() && pages.entries.value.length === 0;
    if (inSight) capture(chat.channelId);
    padChat.value = undefined;
    const { channelId, title } = chat;
    // Not to the message that it was opened at: the member may have scrolled on from there.
    if (inSight) pushChat({ channelId, title }, { instant: true });
  }

  #titleOf(channelId: string): string {
    return this.#setup.channels.channelOf(channelId)?.name ?? '';
  }
}
