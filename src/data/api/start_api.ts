/*
 * Fetches channels, their badges and mosaics, user cards and the media ticket through the given
 * `RestVerbs`, and hands each reply to its protocol type to be read. Each method is a single GET
 * that keeps no state; failures of the request reach the caller as they are.
 */
import { asMap, asText } from '../../core/wire_json';
import { ChannelBadge, ChannelBatch, ChannelPage, mosaicsFromJson } from '../../protocol/channel';
import { UserCardsPage } from '../../protocol/user_card';
import type { RestVerbs } from './rest_verbs';

/** What the list of conversations asks of the server. */
export const startApi = (verbs: RestVerbs) => ({
  async fetchChannelPage(page: { memberId: string; cursor?: string; type?: string }) {
    const { memberId, cursor, type } = page;
    // An undefined cursor or type is left out of the request.
    const query = { memberId, view: 'page', cursor, type };
    return ChannelPage.fromJson(await verbs.get('/api/channels', { query }));
  },

  async fetchChannelBadge() {
    return ChannelBadge.fromJson(await verbs.get('/api/channels/badge'));
  },

  async fetchChannelBatch(memberId: string, channelIds: readonly string[]) {
    // The ids share one parameter, so an id must not hold a comma itself. An empty list still
    // sends the request, with an empty `ids`.
    const query = { memberId, ids: channelIds.join(',') };
    return ChannelBatch.fromJson(await verbs.get('/api/channels/batch', { query }));
  },

  /** By channel id. */
  async fetchChannelMosaics(channelIds: readonly string[]) {
    const query = { ids: channelIds.join(',') };
    return mosaicsFromJson(await verbs.get('/api/channels/mosaic', { query }));
  },

  async fetchUserCards(userIds: readonly string[]) {
    const query = { ids: userIds.join(',') };
    return UserCardsPage.fromJson(await verbs.get('/api/users/cards', { query }));
  },

  /** Lets media addresses be opened without the member's token. */
  async fetchMediaTicket() {
    // An empty ticket counts as none, so the caller has just undefined to check for.
    return asText(asMap(await verbs.get('/api/auth/media-ticket'))?.ticket) || undefined;
  },
});
