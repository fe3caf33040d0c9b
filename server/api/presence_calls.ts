import type { FastifyInstance } from 'fastify';
import { type Call, idsOf } from '../core/request_values';
import { agentPresence } from '../world/presence';
import type { ServerContext } from './context';

export function presenceCalls(app: FastifyInstance, { world }: ServerContext): void {
  app.get<Call>('/api/presence', async ({ query }) =>
    idsOf(query.ids)
      .filter((id) => world.agents.has(id))
      .map((id) => agentPresence(world, id)),
  );

  app.get<Call>('/api/presence/human', async ({ query }) =>
    Object.fromEntries(
      idsOf(query.ids).flatMap((id) => {
        const user = world.users.get(id);
        return user?.memberType === 'human' ? [[id, user.online ? 'online' : 'offline']] : [];
      }),
    ),
  );
}
