/*
 * Lists a member's open decisions in one channel and lets the member dismiss them one at a time.
 */
import type { FastifyInstance } from 'fastify';
import { notFound } from '../core/api_error';
import { type Call, textOf } from '../core/request_values';
import { closeDecision, openDecisionCount, openDecisionsIn } from '../world/decisions';
import type { ServerContext } from './context';

const LISTED = 100;

export function decisionCalls(app: FastifyInstance, { world }: ServerContext): void {
  app.get<Call>('/api/decisions', async ({ query, member }) => {
    const channel = world.channel(textOf(query.channelId), member.id);
    const open = openDecisionsIn(world, channel.id, member.id);
    // The total is taken before the cut: 130 open decisions give 100 entries and `openTotal` 130.
    return { decisions: open.slice(0, LISTED), openTotal: open.length };
  });

  app.post<Call<'decisionId'>>('/api/decisions/:decisionId/dismiss', async ({ params, member }) => {
    const decision = world.decisions.get(params.decisionId);
    // An unknown id yields undefined, which differs from the member's id, so it gets the same
    // answer as somebody else's decision.
    if (decision?.memberId !== member.id) throw notFound('待定事项');
    // Read before closing, so that dismissing a decision already closed answers false.
    const dismissed = decision.state === 'open';
    closeDecision(world, decision, 'dismissed');
    return { decision, dismissed, openDecisions: openDecisionCount(world, decision) };
  });
}
