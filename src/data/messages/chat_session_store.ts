import { LateAnswers } from '../../core/late_answers';
import { Emitter } from '../../core/notifier';
import type { DmProjectSelection, ProjectBucketSummary } from '../../protocol/dm_project';
import type { Message } from '../../protocol/message';
import { isUnanswered, soonOrNever } from '../answer_once';
import { isAgentPeer } from '../people/is_agent_peer';
import {
  type DmProjectOptionClient,
  DmProjectOptionSearch,
} from '../projects/dm_project_option_search';
import { plainScope } from './timeline';
import type { ComingSession } from './unsent_messages';

/** A direct chat with an agent that has a session for each of its projects, and a plain one. */
export interface DmSessionState {
  /** The session on show: a project's id, or "none" for the plain chat. */
  readonly scope: string;
  /** Of the session's project. */
  readonly projectName: string | undefined;
  /** The server's answer that chose the session. */
  readonly selection: DmProjectSelection;
  readonly buckets: readonly ProjectBucketSummary[];
  /** Unread messages of the other sessions. */
  readonly unread: ReadonlyMap<string, number>;
}

interface ChannelRow {
  readonly channelType: string;
  readonly peerId?: string;
}

interface ChatSessionCalls extends DmProjectOptionClient {
  getChannelProjectSelection(channelId: string): Promise<DmProjectSelection>;
  putChannelProjectSelection(channelId: string, projectId: string): Promise<DmProjectSelection>;
  fetchChannelProjectSummary(channelId: string): Promise<readonly ProjectBucketSummary[]>;
}

interface ChatSessionSetup {
  memberId: () => string | undefined;
  calls: ChatSessionCalls;
  myAgents: { readonly guideChannelIds: ReadonlySet<string> };
  channels: {
    channelOf(channelId: string): ChannelRow | undefined;
    touchLastMessage(channelId: string, message: Message): void;
  };
  messages: {
    isHistoryLoaded(channelId: string, scope?: string): boolean;
    refetchHistory(channelId: string): Promise<boolean>;
  };
  /** Resolves once nothing is on its way to the chat, or before long. */
  ownMessages: { answered(channelId: string): Promise<void> };
  presence: { agentStatusOf(userId: string): unknown };
  /** Says nothing about users that the contacts do not know. */
  contacts: { isAgentMember(userId: string): boolean | undefined };
  /** Tries again what could not be read. */
  reads: { read(read: () => Promise<unknown>): Promise<void> };
}

class SessionsOfLogin {
  /** Undefined for a chat that has no sessions; no entry until that is known. */
  readonly byChannel = new Map<string, DmSessionState | undefined>();
  /** The chats whose session is being asked for. */
  readonly resolving = new Map<string, Promise<void>>();
  /** What the member chose last for a chat, until that is over. */
  readonly choices = new Map<string, ComingSession>();
  /** What the server says of the sessions, by channel: the member may choose another one meanwhile. */
  readonly answers = new LateAnswers<unknown>();
  /** The question whose answer a chat shows: an answer to an earlier one is older. */
  readonly answered = new Map<string, number>();
  readonly refreshing = new Set<string>();
}

/** The other member of a direct chat. */
export function dmPeerIdOf(row: ChannelRow, ownId: string | undefined): string | undefined {
  return row.peerId === ownId ? undefined : row.peerId || undefined;
}

/**
 * Which session each direct chat with an agent shows. The message repository asks `scopeOf` for it
 * and hands over what arrives for another session.
 */
export class ChatSessionStore {
  /** The chat whose session state changed. */
  readonly sessionChanges = new Emitter<string>();
  /** The chat that got a message of somebody else in another session. */
  readonly foreignMessages = new Emitter<string>();

  readonly #setup: ChatSessionSetup;
  /** All that belongs to one sign-in; an answer that finds another one here came too late. */
  #login = new SessionsOfLogin();

  constructor(setup: ChatSessionSetup) {
    this.#setup = setup;
  }

  dmSessionOf(channelId: string): DmSessionState | undefined {
    return this.#login.byChannel.get(channelId);
  }

  scopeOf(channelId: string): string | undefined {
    return this.dmSessionOf(channelId)?.scope;
  }

  projectNameOf(channelId: string): string | undefined {
    return this.dmSessionOf(channelId)?.projectName;
  }

  otherSessionUnread(channelId: string): boolean {
    return (this.dmSessionOf(channelId)?.unread.size ?? 0) > 0;
  }

  /** The projects whose sessions the chat can show; the caller disposes of the search. */
  optionSearch(channelId: string): DmProjectOptionSearch {
    return new DmProjectOptionSearch(this.#setup.calls, channelId);
  }

  /**
   * Finds out which session the chat shows, and loads its newest messages where they are missing. When the server does
   * not tell the session, this fails after the messages have come.
   */
  async activate(channelId: string): Promise<void> {
    const { messages } = this.#setup;
    const login = this.#login;
    const before = this.scopeOf(channelId);
    const resolving = this.#resolve(channelId);
    login.resolving.set(channelId, resolving);
    const failure = await resolving.then(
      () => undefined,
      (error: unknown) => ({ error }),
    );
    if (login !== this.#login) return;
    const scope = this.scopeOf(channelId);
    if (scope !== before || !messages.isHistoryLoaded(channelId, scope)) {
      // Whoever opened the chat sees by `isHistoryLoaded` that this failed.
      await messages.refetchHistory(channelId).catch(() => false);
    }
    if (failure) throw failure.error;
  }

  /** Shows the session that the server has: it may have been chosen on another device. */
  followServer(channelId: string): Promise<void> {
    const { reads, messages } = this.#setup;
    const login = this.#login;
    const before = this.scopeOf(channelId);
    return reads.read(async () => {
      if (login === this.#login) await this.#resolve(channelId);
      if (login !== this.#login || this.scopeOf(channelId) === before) return;
      await reads.read(() => messages.refetchHistory(channelId));
    });
  }

  /** Asks the server for another session; whether the chat now shows another one. The last choice wins. */
  async switchSession(channelId: string, projectId: string): Promise<boolean> {
    const { choices } = this.#login;
    const before = choices.get(channelId)?.shown;
    let end = (_isShown: boolean) => {};
    const shown = new Promise<boolean>((resolve) => {
      end = resolve;
    });
    const choice = { scope: projectId, shown };
    choices.set(channelId, choice);
    try {
      return await this.#switchAfter(before, channelId, choice);
    } finally {
      if (choices.get(channelId) === choice) choices.delete(channelId);
      const isKnown = this.#login.byChannel.has(channelId);
      end(isKnown && [undefined, projectId].includes(this.scopeOf(channelId)));
    }
  }

  /** What the member chose, while that is on its way. */
  chosenSession(channelId: string): ComingSession | undefined {
    return this.#login.choices.get(channelId);
  }

  /** While it is not known what the chat shows: has it show the session that a message was written in. */
  chooseAgain(channelId: string, scope: string): ComingSession | undefined {
    const { byChannel, choices } = this.#login;
    if (byChannel.has(channelId) || choices.has(channelId)) return undefined;
    this.switchSession(channelId, scope)
      .then((isOther) => isOther && this.performSessionSwitch(channelId))
      .catch(() => {});
    return this.chosenSession(channelId);
  }

  /** Loads the messages of the session that `switchSession` chose; whether they came. */
  performSessionSwitch(channelId: string): Promise<boolean> {
    return this.#setup.messages.refetchHistory(channelId).catch(() => false);
  }

  /** Takes a live message of a session that is not on show. */
  absorbForeign(channelId: string, message: Message, scopeKey: string): void {
    const session = this.dmSessionOf(channelId);
    if (!session) return;
    const { memberId, channels } = this.#setup;
    const isOthers = message.senderId !== memberId();
    const unread = new Map(session.unread);
    if (isOthers) unread.set(scopeKey, (unread.get(scopeKey) ?? 0) + 1);
    const buckets = withActivity(session.buckets, scopeKey, message.ts);
    channels.touchLastMessage(channelId, message);
    this.#put(channelId, { ...session, buckets, unread });
    if (isOthers) this.foreignMessages.emit(channelId);
    // What the member writes goes to the session that the server has.
    else void this.followServer(channelId);
  }

  /** Reads the sessions' last activity and unread counts again. */
  async refreshBuckets(channelId: string): Promise<void> {
    const login = this.#login;
    if (!this.dmSessionOf(channelId) || login.refreshing.has(channelId)) return;
    login.refreshing.add(channelId);
    const buckets = await this.#fetchBuckets(channelId);
    login.refreshing.delete(channelId);
    const session = login.byChannel.get(channelId);
    if (!buckets || !session || login !== this.#login) return;
    this.#put(channelId, { ...session, buckets, unread: withUnreadOf(session, buckets) });
  }

  clearOnLogout(): void {
    this.#login = new SessionsOfLogin();
  }

  /** The server hears of one choice at a time, so that it hears of the last one last. */
  async #switchAfter(
    before: Promise<unknown> | undefined,
    channelId: string,
    choice: ComingSession,
  ): Promise<boolean> {
    const login = this.#login;
    const { scope: projectId } = choice;
    // What waited for the choice before goes out first.
    await before;
    // A quick member chooses before it is known what the chat shows.
    if (!login.byChannel.has(channelId)) await login.resolving.get(channelId)?.catch(() => {});
    // What the member has just sent is for the session on show; the server would put it into the new one.
    await this.#setup.ownMessages.answered(channelId);
    if (login !== this.#login || login.choices.get(channelId) !== choice) return false;
    const session = login.byChannel.get(channelId);
    if (login.byChannel.has(channelId) && !session) return false;
    const scope = session?.scope;
    if (projectId === scope && projectId === (session?.selection.selected ?? scope)) return false;
    const saving = this.#setup.calls.putChannelProjectSelection(channelId, projectId);
    try {
      const answer = await login.answers.noteWhile(saving, channelId, (session) => session);
      if (login !== this.#login) return false;
      this.#select(channelId, answer);
    } catch (error) {
      if (login !== this.#login) return false;
      if (!isUnanswered(error)) throw error;
      // The server may have the new session all the same, and what is written goes there.
      const isKnown = await soonOrNever(this.#resolve(channelId).then(() => true));
      if (!isKnown) void this.followServer(channelId);
      if (this.scopeOf(channelId) === scope) throw error;
    }
    return this.scopeOf(channelId) !== scope;
  }

  async #resolve(channelId: string): Promise<void> {
    const ownId = this.#setup.memberId();
    const row = this.#setup.channels.channelOf(channelId);
    if (!ownId || !row) return;
    const peerId = row.channelType === 'dm' ? dmPeerIdOf(row, ownId) : undefined;
    if (!peerId || !isAgentPeer(this.#setup, channelId, peerId)) {
      this.#put(channelId, undefined);
      return;
    }
    const login = this.#login;
    const { answer, since } = await login.answers.ask(
      Promise.all([
        this.#setup.calls.getChannelProjectSelection(channelId),
        this.#fetchBuckets(channelId),
      ]),
    );
    if (login !== this.#login) return;
    // This answer is older than the member's choice, or than the one on show.
    if (since.has(channelId) || since.turn < (login.answered.get(channelId) ?? 0)) return;
    login.answered.set(channelId, since.turn);
    const [selection, buckets] = answer;
    if (selection.hasOptions) this.#select(channelId, selection, buckets);
    else this.#put(channelId, undefined);
  }

  #fetchBuckets(channelId: string): Promise<readonly ProjectBucketSummary[] | undefined> {
    return this.#setup.calls.fetchChannelProjectSummary(channelId).catch(() => undefined);
  }

  #select(
    channelId: string,
    selection: DmProjectSelection,
    fresh?: readonly ProjectBucketSummary[],
  ): void {
    const old = this.dmSessionOf(channelId);
    const scope = selection.effectiveProjectId ?? plainScope;
    this.#put(channelId, {
      scope,
      projectName: scope === plainScope ? undefined : selection.effectiveProjectName,
      selection,
      buckets: fresh ?? old?.buckets ?? [],
      unread: withUnreadOf(old, fresh),
    });
  }

  #put(channelId: string, session: DmSessionState | undefined): void {
    const unread = new Map(session?.unread);
    // What is on show is read.
    if (session) unread.delete(session.scope);
    this.#login.byChannel.set(channelId, session && { ...session, unread });
    this.sessionChanges.emit(channelId);
  }
}

/** What is unread by scope; live messages may have counted further than the server's buckets. */
function withUnreadOf(
  session: DmSessionState | undefined,
  fresh: readonly ProjectBucketSummary[] = [],
): ReadonlyMap<string, number> {
  const unread = new Map(session?.unread);
  for (const { projectKey = plainScope, unreadCount } of fresh) {
    if (unreadCount > (unread.get(projectKey) ?? 0)) unread.set(projectKey, unreadCount);
  }
  return unread;
}

/** The sessions with a message of this time in one of them; a new one comes first. */
function withActivity(
  buckets: readonly ProjectBucketSummary[],
  scopeKey: string,
  ts: number,
): readonly ProjectBucketSummary[] {
  const isOne = ({ projectKey = plainScope }: ProjectBucketSummary) => projectKey === scopeKey;
  if (buckets.some(isOne)) {
    return buckets.map((one) => (isOne(one) ? { ...one, lastTs: Math.max(one.lastTs, ts) } : one));
  }
  const projectKey = scopeKey === plainScope ? undefined : scopeKey;
  return [{ projectKey, lastTs: ts, unreadCount: 0 }, ...buckets];
}
