/*
 * Keeps the life of questions put to members: raised as open, then closed once with a final state.
 * Decisions stay in world.decisions after closing, so open ones are found by filtering. Each
 * change is stored first and then pushed to the member together with a fresh open count.
 */
import type { Decision } from './decision';
import type { Message } from './message';
import type { World } from './world';

export interface Question {
  readonly ask: string;
  readonly options?: readonly string[];
  readonly recommended?: number;
}

export const openDecisionsIn = (world: World, channelId: string, memberId: string): Decision[] =>
  [...world.decisions.values()].filter(
    (decision) =>
      decision.state === 'open' &&
      decision.channelId === channelId &&
      decision.memberId === memberId,
  );

/** Puts the questions that a message asks to one member. */
export function raiseDecisions(
  world: World,
  message: Message,
  memberId: string,
  questions: readonly Question[],
): Decision[] {
  // The questions are announced one by one: three of them, with none open before, push the counts
  // 1, 2 and 3.
  return questions.map((question, index) => {
    const decision: Decision = {
      ...question,
      id: world.ids.next('dec'),
      channelId: message.channelId,
      projectKey: message.projectKey,
      messageId: message.id,
      idx: index + 1,
      askerId: message.senderId,
      askerName: message.senderName,
      memberId,
      state: 'open',
      createdAt: message.ts,
    };
    // Stored before the push, because the count in it is read from this map.
    world.decisions.set(decision.id, decision);
    tellMember(world, decision);
    return decision;
  });
}

export function closeDecision(
  world: World,
  decision: Decision,
  state: Exclude<Decision['state'], 'open'>,
): void {
  // The first outcome stands: withdrawing a message leaves its answered questions as they are and
  // pushes nothing for them.
  if (decision.state !== 'open') return;
  // Set before the push, so that the count no longer includes this decision.
  decision.state = state;
  decision.closedAt = Date.now();
  tellMember(world, decision);
}

/** Questions of messages that are taken back no longer wait for an answer. */
export function withdrawDecisionsOf(world: World, messageIds: ReadonlySet<string>): void {
  for (const decision of world.decisions.values()) {
    if (messageIds.has(decision.messageId)) closeDecision(world, decision, 'withdrawn');
  }
}

export const openDecisionCount = (world: World, decision: Decision) =>
  openDecisionsIn(world, decision.channelId, decision.memberId).length;

const tellMember = (world: World, decision: Decision) =>
  world.push([decision.memberId], 'decision.update', {
    decision,
    openDecisions: openDecisionCount(world, decision),
  });
