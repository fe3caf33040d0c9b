/*
 * Serves the member list of one conversation, narrowed by the query and cut into pages. The
 * channel's member ids become users, the filters drop some of them, and `pageOf` orders and pages
 * the rest before each is reduced to the plain fields of the answer.
 */
import type { FastifyInstance } from 'fastify';
import { pageOf } from '../core/page';
import { type Call, idsOf } from '../core/request_values';
import { isOnline } from '../world/presence';
import { isMatch } from '../world/search';
import type { ServerContext } from './context';

/** Who is in a conversation. */
export function memberCalls(app: FastifyInstance, { world }: ServerContext): void {
  app.get<Call<'channelId'>>(
    '/api/channels/:channelId/members',
    async ({ params, query, member }) => {
      const channel = world.channel(params.channelId, member.id);
      // Just an absent `ids` turns this filter off; once it is given, a user has to be in the set.
      const ids = query.ids === undefined ? undefined : new Set(idsOf(query.ids));
      const users = [...channel.members.keys()]
        .map((id) => world.user(id))
        .filter(
          (user) =>
            (!ids || ids.has(user.id)) &&
            (!query.memberType || user.memberType === query.memberType) &&
            (!query.q || isMatch(query.q, user.name, user.account)),
        );
      // Positions are counted over the whole member map, not over the filtered users, so filters
      // don't shift a member's sort key. With members a, b and c and a filter that leaves a and c,
      // the keys are 0 and 2.
      const order = new Map([...channel.members.keys()].map((id, index) => [id, index]));
      const page = pageOf(users, (user) => [order.get(user.id) ?? 0], query);
      return {
        members: page.items.map((user) => ({
          id: user.id,
          name: user.name,
          memberType: user.memberType,
          avatar: user.avatar,
          title: user.title,
          account: user.account,
          online: isOnline(world, user),
        })),
        nextCursor: page.nextCursor,
      };
    },
  );
}
