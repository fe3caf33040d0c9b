/*
 * Turns conversation calls into REST requests and reads the replies through the protocol records.
 * The three message loaders share the inner `messages` function, which sets the page size and the
 * card feature flag; the context, search and card calls send that flag themselves. Changes such as
 * hiding, muting or leaving return nothing, so a resolved promise is the caller's sign of success,
 * while renames and announcements return the group's new details. No state is held between calls,
 * so cursors, positions and abort signals come from the caller.
 */
import { asFileName } from '../../core/file_name';
import {
  flag,
  integer,
  listOf,
  optionalInteger,
  optionalText,
  type RecordOf,
  record,
} from '../../core/record';
import { asMap } from '../../core/wire_json';
import { ChannelMemberLite } from '../../protocol/channel_member';
import { ChatDecisionDismissResult, ChatDecisionList } from '../../protocol/decision';
import {
  DmProjectOption,
  DmProjectSelection,
  ProjectBucketSummary,
} from '../../protocol/dm_project';
import { Message, MessageCardView } from '../../protocol/message';
import { readPage } from '../../protocol/page';
import {
  type ChannelSearchFilters,
  ChannelSearchPage,
  GlobalSearchResult,
} from '../../protocol/search';
import { path } from './path';
import { badReply, type Query, type RestVerbs, textOrFail } from './rest_verbs';

/** The messages around one of them. */
export const MessageContextWindow = record({
  messages: listOf(Message),
  /** Newer messages follow the window. */
  hasMoreAfter: flag(),
});
export type MessageContextWindow = RecordOf<typeof MessageContextWindow>;

export const RollbackResult = record({ recalledCount: integer() });
export type RollbackResult = RecordOf<typeof RollbackResult>;

/**
 * All fields are optional here so that `readGroupInfo` can decide what a missing name means and
 * fail with a message that fits the call.
 */
const GroupInfo = record({
  name: optionalText(),
  announcement: optionalText(),
  announcementTs: optionalInteger(),
});
/**
 * Narrows `name` to a plain string, which holds because `readGroupInfo` lets no result through
 * without it.
 */
export type GroupInfoResult = RecordOf<typeof GroupInfo> & { readonly name: string };

export interface AttachmentDownloadResult {
  readonly url: string;
  /** May be empty. */
  readonly fileName: string;
}

/** A place in a channel's history. */
interface MessagePosition {
  ts: number;
  orderSeq: number;
}

/**
 * Page size for the newest, older and newer messages alike.
 */
const messagesAtOnce = 50;
/** Tells the server that card patches are understood here. */
const pushFeatures = 'cardPatch';

/** Conversations: channels, their members and settings, messages, decisions and search. */
export const chatApi = (verbs: RestVerbs) => {
  // Common path of the three loaders. The spread stands between the two fixed entries, so a
  // `limit` in `query` would replace the default of 50, while `pushFeatures` comes last and cannot
  // be replaced.
  async function messages(channelId: string, query: Query): Promise<readonly Message[]> {
    const reply = await verbs.get(path`/api/channels/${channelId}/messages`, {
      query: { limit: messagesAtOnce, ...query, pushFeatures },
    });
    return Message.listFromJson(reply);
  }

  return {
    async fetchChannelMemberPage(
      channelId: string,
      page: {
        limit?: number;
        cursor?: string;
        q?: string;
        ids?: readonly string[];
        signal?: AbortSignal;
      } = {},
    ) {
      const { limit, cursor, q, ids, signal } = page;
      // Ids travel as one comma-separated value: `['a', 'b']` becomes `a,b`. The signal lets a
      // caller drop a search that a newer one has overtaken.
      const reply = await verbs.get(path`/api/channels/${channelId}/members`, {
        query: { view: 'page', cursor, limit, q, ids: ids?.join(',') },
        signal,
      });
      return readPage(reply, 'members', ChannelMemberLite);
    },

    async fetchChannelAgents(channelId: string, userId: string) {
      // Asks for one page of at most 200 agents and takes no cursor; to read beyond that,
      // `fetchChannelMemberPage` is the way.
      const reply = await verbs.get(path`/api/channels/${channelId}/members`, {
        query: { userId, view: 'page', memberType: 'agent', limit: 200 },
      });
      return readPage(reply, 'members', ChannelMemberLite);
    },

    async hideChannel(channelId: string, userId: string) {
      await verbs.post(path`/api/channels/${channelId}/hide`, { userId });
    },

    async muteChannel(channelId: string, muted: boolean) {
      await verbs.post(path`/api/channels/${channelId}/mute`, { muted });
    },

    async pinChannel(pin: { channelId: string; userId: string; pinned: boolean }) {
      const { channelId, userId, pinned } = pin;
      await verbs.post(path`/api/channels/${channelId}/pin`, { userId, pinned });
    },

    async renameGroup(group: { channelId: string; userId: string; name: string }) {
      const { channelId, userId, name } = group;
      const reply = await verbs.patch(path`/api/channels/${channelId}`, { userId, name });
      return readGroupInfo(reply, '改群名响应格式异常');
    },

    async setAnnouncement(channelId: string, text: string) {
      const reply = await verbs.post(path`/api/channels/${channelId}/announcement`, { text });
      return readGroupInfo(reply, '群公告响应格式异常');
    },

    async leaveChannel(channelId: string, userId: string) {
      await verbs.post(path`/api/channels/${channelId}/leave`, { userId });
    },

    async dissolveChannel(channelId: string, userId: string) {
      await verbs.post(path`/api/channels/${channelId}/dissolve`, { userId });
    },

    async fetchChannelProjectSummary(channelId: string) {
      const reply = await verbs.get(path`/api/channels/${channelId}/project-summary`, {
        query: { view: 'page', limit: 200 },
      });
      // Only the buckets are read; a reply that is not an object hands undefined to the list
      // reader instead of throwing here.
      return ProjectBucketSummary.listFromJson(asMap(reply)?.buckets);
    },

    async getChannelProjectSelection(channelId: string) {
      const reply = await verbs.get(path`/api/channels/${channelId}/project-selection`, {
        query: { view: 'current' },
      });
      return DmProjectSelection.fromJson(reply);
    },

    async putChannelProjectSelection(channelId: string, projectId: string) {
      // The query asks for the `current` view, as `getChannelProjectSelection` does, so one record
      // can read both replies.
      const reply = await verbs.put(
        path`/api/channels/${channelId}/project-selection`,
        { projectId },
        { view: 'current' },
      );
      return DmProjectSelection.fromJson(reply);
    },

    async pageChannelProjectOptions(
      channelId: string,
      page: { cursor?: string; limit?: number; q?: string; signal?: AbortSignal } = {},
    ) {
      const { cursor, limit, q, signal } = page;
      // Same address as the current selection; `view: 'page'` is what makes the server list the
      // options instead.
      const reply = await verbs.get(path`/api/channels/${channelId}/project-selection`, {
        query: { view: 'page', q, cursor, limit },
        signal,
      });
      return readPage(reply, 'options', DmProjectOption);
    },

    /** The newest messages. */
    fetchMessages(channelId: string, projectScope?: string) {
      // Without a scope the key is undefined and the request covers the whole channel.
      return messages(channelId, { projectScope });
    },

    fetchMessagesBefore(older: {
      channelId: string;
      before: MessagePosition;
      projectScope?: string;
    }) {
      const { channelId, before, projectScope } = older;
      // Time and sequence go together, since `ts` alone could not separate messages that share it.
      // A position of ts 1000 and orderSeq 7 becomes `beforeTs` 1000 and `beforeSeq` 7. Pass the
      // same `projectScope` as for the newest messages, or the older page will cover a different
      // selection.
      return messages(channelId, {
        beforeTs: before.ts,
        beforeSeq: before.orderSeq,
        projectScope,
      });
    },

    fetchMessagesAfter(channelId: string, after: MessagePosition) {
      // Takes no project scope, so a caller that shows one project has to expect messages from
      // outside it.
      return messages(channelId, { afterTs: after.ts, afterSeq: after.orderSeq });
    },

    async fetchMessageContext(around: { channelId: string; messageId: string; userId: string }) {
      const { channelId, messageId, userId } = around;
      // No limit is sent, so the size of the window is the server's choice.
      const reply = await verbs.get(path`/api/channels/${channelId}/messages/context`, {
        query: { messageId, userId, pushFeatures },
      });
      return MessageContextWindow.fromJson(reply);
    },

    /** Hits from the newest on; the page before `beforeTs` and `beforeSeq` when they are given. */
    async searchChannelMessages(search: {
      channelId: string;
      userId: string;
      filters: ChannelSearchFilters;
      beforeTs?: number;
      beforeSeq?: number;
    }) {
      const { channelId, userId, filters, beforeTs, beforeSeq } = search;
      // An empty keyword or sender is turned into undefined and so sets no filter. The times are
      // passed as they are, because `||` would also discard a start of 0.
      const reply = await verbs.get(path`/api/channels/${channelId}/messages/search`, {
        query: {
          userId,
          keyword: filters.keyword || undefined,
          fromId: filters.fromId || undefined,
          startTs: filters.startTs,
          endTs: filters.endTs,
          msgType: filters.msgType,
          beforeTs,
          beforeSeq,
          pushFeatures,
        },
      });
      return ChannelSearchPage.fromJson(reply);
    },

    async fetchMessageCard(messageId: string, signal?: AbortSignal) {
      // Sends the feature flag as the message lists do, so the card is requested under the same
      // terms as the message it belongs to.
      const reply = await verbs.get(path`/api/messages/${messageId}/card`, {
        query: { pushFeatures },
        signal,
      });
      return MessageCardView.fromJson(reply);
    },

    async forwardMessage(messageId: string, targetChannelId: string) {
      await verbs.post(path`/api/messages/${messageId}/forward`, { targetChannelId });
    },

    /** Recalls every message of the conversation after this one. */
    async rollbackMessage(messageId: string) {
      return RollbackResult.fromJson(
        await verbs.post(path`/api/messages/${messageId}/rollback`, {}),
      );
    },

    async recallMessage(messageId: string) {
      await verbs.post(path`/api/messages/${messageId}/recall`, {});
    },

    async listDecisions(channelId: string) {
      // The channel goes into the query because this address is not nested under a channel, unlike
      // most calls here.
      return ChatDecisionList.fromJson(await verbs.get('/api/decisions', { query: { channelId } }));
    },

    async dismissDecision(decisionId: string) {
      return ChatDecisionDismissResult.fromJson(
        await verbs.post(path`/api/decisions/${decisionId}/dismiss`, {}),
      );
    },

    async globalSearch(search: { userId: string; q: string; signal?: AbortSignal }) {
      const { userId, q, signal } = search;
      // Passing the signal on lets the caller abort a search when the text changes, so a late
      // reply need not overwrite newer results.
      const reply = await verbs.get('/api/search', { query: { userId, q, view: 'lite' }, signal });
      return GlobalSearchResult.fromJson(reply);
    },

    async fetchAttachmentDownloadUrl(attachmentId: string): Promise<AttachmentDownloadResult> {
      // The link is fetched for each download and not kept here. Without a url the call fails with
      // a message for the member; a missing file name becomes an empty string, which the caller
      // has to replace.
      const reply = asMap(await verbs.get(path`/api/attachments/${attachmentId}/download-url`));
      return {
        url: textOrFail(reply?.url, '附件下载失败，请稍后重试'),
        fileName: asFileName(reply?.fileName) ?? '',
      };
    },
  };
};

/**
 * Reads the `channel` part of a reply after a rename or a new announcement. A reply such as `{
 * channel: { announcement: 'x' } }` has no name and fails with the given message.
 */
function readGroupInfo(reply: unknown, failure: string): GroupInfoResult {
  const { name, ...rest } = GroupInfo.fromJson(asMap(reply)?.channel);
  // Putting `name` back separately gives the compiler the proof that it is a string; the
  // announcement and its time may still be undefined.
  return name === undefined ? badReply(failure) : { name, ...rest };
}
