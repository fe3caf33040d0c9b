/*
 * Looks people up by id or account, lets members edit their own profile and opens direct chats.
 * Cards of other users come from `cardFor`, which adds the viewer's own remark, so two viewers can
 * get different cards of one user. A profile change is written to the member object first and then
 * pushed to the member and their acquaintances.
 */
import type { FastifyInstance } from 'fastify';
import { forbidden, invalid } from '../core/api_error';
import { type Call, idsOf, textOf } from '../core/request_values';
import { directChannel } from '../world/channels';
import { orgLineOf } from '../world/orgs';
import { acquaintancesOf } from '../world/presence';
import { type User, userCard } from '../world/user';
import type { ServerContext } from './context';

/** Cards and profiles of people and agents, and the way into a direct chat with them. */
export function peopleCalls(app: FastifyInstance, { world }: ServerContext): void {
  const cardFor = (viewerId: string, user: User) =>
    userCard(user, world.friends.get(viewerId)?.get(user.id)?.remark);

  app.get<Call>('/api/users/cards', async ({ query, member }) => {
    const ids = idsOf(query.ids);
    return {
      cards: ids.flatMap((id) => {
        // An unknown id adds no card and turns up in `missing` instead, so it doesn't fail the
        // whole request.
        const user = world.users.get(id);
        return user ? [cardFor(member.id, user)] : [];
      }),
      missing: ids.filter((id) => !world.users.has(id)),
    };
  });

  app.get<Call>('/api/users/search', async ({ query, member }, reply) => {
    const account = query.account?.trim().replace(/^@/, '').toLowerCase();
    const user = [...world.users.values()].find((one) => one.account.toLowerCase() === account);
    // Nobody is an answer, too.
    if (!user || user.deactivated) {
      // A deactivated user is answered like nobody. The type is set because Fastify sends a string
      // as plain text otherwise.
      return reply.type('application/json').send('{"ok":true,"data":null}');
    }
    return cardFor(member.id, user);
  });

  app.get<Call<'userId'>>('/api/users/:userId', async ({ params, query, member }) => {
    const user = world.user(params.userId);
    return {
      ...cardFor(member.id, user),
      signature: user.signature,
      isFriend: world.friends.get(member.id)?.has(user.id) ?? false,
      ...(query.orgLine === '1' && { orgLine: orgLineOf(world, user.id, member.id) }),
    };
  });

  app.patch<Call<'userId'>>('/api/users/:userId', async ({ params, body, member }) => {
    if (params.userId !== member.id) throw forbidden('只能修改自己的资料');
    // A name that wasn't sent is left alone, but a blank one is refused. That happens before the
    // first field is written, so a refused edit changes nothing.
    const name = textOf(body.name).trim();
    if (body.name !== undefined) {
      if (!name) throw invalid('昵称不能为空');
      member.name = name;
    }
    if (typeof body.avatar === 'string') member.avatar = body.avatar;
    if (typeof body.signature === 'string') member.signature = body.signature;
    const { id, name: displayName, avatar } = member;
    // `add` returns the set itself, so the push gets the acquaintances and the member together.
    world.push(acquaintancesOf(world, id).add(id), 'user.updated', {
      user: { id, displayName, avatar },
    });
    return { user: { ...userCard(member), signature: member.signature } };
  });

  app.post<Call>('/api/dms', async ({ body, member }) => {
    const target = world.user(textOf(body.targetUserId));
    return { channelId: directChannel(world, member.id, target.id).id };
  });
}
