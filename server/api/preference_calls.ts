/*
 * Counts what waits for the signed-in member and lets them read and change their notification and
 * auto-compact settings. The settings live on the account in the shared world; a change is written
 * there first and then answered, except for a single peer, by the helper that also serves the read
 * call. Notification changes are pushed to the member as well.
 */
import type { FastifyInstance } from 'fastify';
import { invalid } from '../core/api_error';
import { pageOf } from '../core/page';
import { type Call, intOf, type Query } from '../core/request_values';
import { approvalsFor } from '../world/approvals';
import { isAdmin, orgsOf } from '../world/orgs';
import type { ServerContext } from './context';

/** Counters and settings of the signed-in member. */
export function preferenceCalls(app: FastifyInstance, { world }: ServerContext): void {
  // Orgs count only while active and with the member as admin; one without requests is still
  // listed, with 0. Requests of type `invite` aren't counted, so the number can be lower than the
  // length of the org's request list.
  app.get('/api/me/badges', async ({ member }) => ({
    friendPending: approvalsFor(world, member.id).length,
    orgPending: orgsOf(world, member.id)
      .filter((org) => org.status === 'active' && isAdmin(org, member.id))
      .map((org) => ({
        orgId: org.id,
        n: [...org.joinRequests.values()].filter((one) => one.requestType !== 'invite').length,
      })),
  }));

  const notifyPrefs = (memberId: string) => {
    // The hidden peers are a set, which JSON would turn into an empty object, so they are spread
    // into an array.
    const { hideNotifyDetail, hiddenNotifyPeers } = world.account(memberId);
    return { hideDetail: hideNotifyDetail, hiddenPeerIds: [...hiddenNotifyPeers] };
  };

  app.get('/api/me/notify-prefs', async ({ member }) => notifyPrefs(member.id));

  app.patch<Call>('/api/me/notify-prefs', async ({ body, member }) => {
    if (typeof body.hideDetail !== 'boolean') throw invalid('缺少 hideDetail');
    world.account(member.id).hideNotifyDetail = body.hideDetail;
    // This event and the one for a single peer share a name; the receiver tells them apart by the
    // field they carry, `hideDetail` or `peer`.
    world.push([member.id], 'notify.prefs.updated', { hideDetail: body.hideDetail });
    return notifyPrefs(member.id);
  });

  app.put<Call<'peerId'>>(
    '/api/me/notify-prefs/peers/:peerId',
    async ({ params, body, member }) => {
      // The account's own set is changed in place, so sending the same choice twice has no further
      // effect. Anything but a literal true for `hidden` removes the peer.
      const peers = world.account(member.id).hiddenNotifyPeers;
      const peer = { peerId: params.peerId, hidden: body.hidden === true };
      if (peer.hidden) peers.add(peer.peerId);
      else peers.delete(peer.peerId);
      world.push([member.id], 'notify.prefs.updated', { peer });
      return peer;
    },
  );

  const autoCompact = (memberId: string, query: Query) => {
    // Lists only agents with a percentage of their own; the member's other agents don't appear
    // beside `defaultPct`.
    const own = [...world.agents.values()].filter(
      (agent) => agent.ownerId === memberId && agent.autoCompactPct !== undefined,
    );
    const page = pageOf(own, (agent) => [agent.id], query);
    return {
      defaultPct: world.account(memberId).autoCompactPct,
      agents: page.items.map(({ id, autoCompactPct }) => {
        const { name, avatar } = world.user(id);
        return { agentId: id, name, avatar, autoCompactPct };
      }),
      nextCursor: page.nextCursor,
    };
  };

  app.get<Call>('/api/me/auto-compact', async ({ query, member }) => autoCompact(member.id, query));

  app.patch<Call>('/api/me/auto-compact', async ({ query, body, member }) => {
    const pct = intOf(body.defaultPct);
    // Both ends are allowed: 30 and 98 pass, 29 and 99 don't.
    if (pct === undefined || pct < 30 || pct > 98) throw invalid('百分比须在 30 到 98 之间');
    world.account(member.id).autoCompactPct = pct;
    return autoCompact(member.id, query);
  });

  /** Field measurements of the app: taken and forgotten. */
  app.post('/api/client-metrics/page-timing', async () => ({}));
}
