/*
 * Runs the cell through 300 random but repeatable schedules of reads and saves against a simulated
 * server. A call queues a step that changes the store, and that step queues another that delivers
 * the answer, so both orders vary. Once the queue is empty, the cell must equal the store.
 */
import { expect, test } from 'vitest';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { AgentArchiveView, type AgentPatch, agentPatchBody } from '../../../protocol/agent_archive';
import { AgentArchiveCell } from './agent_archive_cell';

const settings: readonly ((random: () => number) => AgentPatch)[] = [
  (random) => ({ hostingEnabled: random() < 0.5 }),
  (random) => ({ projectManage: random() < 0.5 }),
  (random) => ({ allowedTools: random() < 0.5 ? [] : ['bash'] }),
  (random) => ({ prompt: `角色 ${Math.floor(random() * 3)}` }),
];

/** Numbers that look random and are the same each time. */
function randomFrom(seed: number): () => number {
  let state = seed;
  return () => {
    // The product stays below 2^53, so the arithmetic is exact. Seed 1 gives 48271 first, thus
    // about 0.00002; a seed of 0 would stay 0 for ever.
    state = (state * 48_271) % 2_147_483_647;
    return state / 2_147_483_647;
  };
}

test('in whatever order answers come, and where some get lost, the record ends as it was set', async () => {
  for (let seed = 1; seed <= 300; seed++) {
    const random = randomFrom(seed);
    let stored: object = { id: 'a' };
    /** What the server still has to do, and answers on their way. */
    const steps: (() => void)[] = [];
    const call = (change: object, isLost = false) =>
      new Promise<AgentArchiveView>((resolve, reject) => {
        steps.push(() => {
          // The change is stored even if its answer then gets lost.
          stored = { ...stored, ...change };
          const answer = AgentArchiveView.fromJson(stored);
          steps.push(() => (isLost ? reject(KelvoApiError.noReply()) : resolve(answer)));
        });
      });
    const cell = new AgentArchiveCell('a', {
      getAgentArchive: () => call({}),
      updateAgent: (_, patch) => call(agentPatchBody(patch), random() < 0.2),
    });
    cell.value = AgentArchiveView.fromJson(stored);
    const busy = new Set<number>();
    for (let asked = 0; asked < 12 || steps.length > 0; ) {
      // Index 4 is past the last setting and means a read. Reads may overlap, but two saves of one
      // setting may not.
      const index = Math.floor(random() * (settings.length + 1));
      if (asked < 12 && random() < 0.4 && !busy.has(index)) {
        asked++;
        const patch = settings[index]?.(random);
        if (patch) busy.add(index);
        void (patch ? cell.save(patch) : cell.read()).then(() => busy.delete(index));
      } else {
        steps.splice(Math.floor(random() * steps.length), 1)[0]?.();
        // Lets the promise callbacks run before the next step.
        await new Promise(setImmediate);
      }
    }
    expect(cell.value, `seed ${seed}`).toEqual(AgentArchiveView.fromJson(stored));
  }
});
