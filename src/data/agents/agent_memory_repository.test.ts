import { expect, test } from 'vitest';
import { AgentMemoryRepository } from './agent_memory_repository';

test('a command asks only for what is given, each under an id of its own', async () => {
  const frames: object[] = [];
  const memory = new AgentMemoryRepository(async (frame) => {
    frames.push(frame);
    return undefined;
  });
  const result = await memory.listMemory('agent_1', { aboutUserId: '', cursor: '' });
  await memory.deleteMemory('agent_1', 'm1');
  expect(result).toMatchObject({ unsent: true, timedOut: false, ok: false, entries: [] });
  const common = { kind: 'memory.cmd', agentId: 'agent_1', ts: expect.any(Number) };
  const requestId = expect.stringMatching(/^mm-\d+-[0-9a-z]{6}$/);
  expect(frames).toEqual([
    { ...common, requestId, action: 'list', limit: 50 },
    { ...common, requestId, action: 'delete', memoryId: 'm1' },
  ]);
});

test('silence is a result; any other failure is the caller’s', async () => {
  const failing = (error: Error) => new AgentMemoryRepository(() => Promise.reject(error));
  const silent = failing(new DOMException('', 'TimeoutError')).listDiary('agent_1');
  await expect(silent).resolves.toMatchObject({ timedOut: true, unsent: false, ok: false });
  await expect(failing(new TypeError()).listDiary('agent_1')).rejects.toBeInstanceOf(TypeError);
});
