import { expect, test, vi } from 'vitest';
import type { MemoryCmdResult } from '../../../protocol/agent_admin';
import { AgentMemoryController } from './agent_memory_controller';
import { dayLabelOf } from './memory_days';

const answer: MemoryCmdResult = {
  unsent: false,
  timedOut: false,
  ok: true,
  code: undefined,
  error: undefined,
  entries: [],
  diaryEntries: [],
  nextCursor: undefined,
};
const page = (ids: string, nextCursor?: string): MemoryCmdResult => ({
  ...answer,
  entries: [...ids].map((id) => ({
    id,
    content: id,
    createdAt: 1,
    category: undefined,
    sourceChannelName: undefined,
    aboutUserId: undefined,
  })),
  nextCursor,
});
const failed = (code?: string): MemoryCmdResult => ({ ...answer, ok: false, code });

/** The host's answers are given one by one, in any order. */
function open() {
  const asked: { about: string; cursor?: string; reply: (result: MemoryCmdResult) => void }[] = [];
  const memory = {
    listMemory: vi.fn(
      (_: string, { aboutUserId = '', cursor }: { aboutUserId?: string; cursor?: string }) =>
        new Promise<MemoryCmdResult>((reply) => {
          asked.push({ about: aboutUserId, cursor, reply });
        }),
    ),
    listDiary: vi.fn(async () => answer),
    deleteMemory: vi.fn(async () => answer),
  };
  const controller = new AgentMemoryController({
    agentId: 'agent',
    viewer: { id: 'me', name: '我', isAgent: false },
    memory,
    client: { pageAgentFriends: () => Promise.reject(new Error('offline')) },
  });
  controller.start();
  const reply = async (index: number, result: MemoryCmdResult) => {
    asked[index]?.reply(result);
    await new Promise((settled) => setTimeout(settled));
  };
  const shown = () => controller.shown.value.pages.items.map(({ id }) => id).join('');
  return { controller, memory, asked, reply, shown };
}

test('what failed without the link comes when that is back, and nothing else is asked for', async () => {
  const { controller, memory, asked, reply, shown } = open();
  void controller.onReconnected();
  expect(asked).toHaveLength(1);
  await reply(0, { ...failed(), unsent: true });
  void controller.onReconnected();
  await reply(1, page('ab'));
  expect(shown()).toBe('ab');
  expect(memory.listDiary).not.toHaveBeenCalled();
});

test('the next page follows, and what fails leaves the list as it is', async () => {
  const { controller, asked, reply, shown } = open();
  const { pages } = controller.shown.value;
  void pages.load();
  expect(asked).toHaveLength(1);
  await reply(0, page('ab', 'next'));
  void pages.load();
  await reply(1, failed('RELAY_TIMEOUT'));
  expect([shown(), pages.failure, pages.hasMore]).toEqual(['ab', 'RELAY_TIMEOUT', true]);
  void pages.load();
  // A memory that has come in meanwhile moves the pages along.
  await reply(2, page('bc'));
  expect(asked.map(({ cursor }) => cursor)).toEqual([undefined, 'next', 'next']);
  expect([shown(), pages.failure, pages.hasMore]).toEqual(['abc', undefined, false]);
});

test('a page without anything new leads on to the next one; one that leads back ends the list', async () => {
  const { controller, asked, reply, shown } = open();
  const { pages } = controller.shown.value;
  await reply(0, page('a', '2'));
  void pages.load();
  await reply(1, page('a', '3'));
  void pages.load();
  await reply(2, page('b', '2'));
  await pages.load();
  expect([shown(), pages.hasMore]).toEqual(['ab', false]);
  expect(asked.map(({ cursor }) => cursor)).toEqual([undefined, '2', '3']);
});

test('the list stays until that about somebody else is there; only the last choice counts', async () => {
  const { controller, asked, reply, shown } = open();
  await reply(0, page('ab'));
  void controller.setAbout('u1');
  void controller.setAbout('u2');
  await reply(1, page('x'));
  expect([shown(), controller.shown.value.about]).toEqual(['ab', '']);
  await reply(2, page('y'));
  expect([shown(), controller.shown.value.about]).toEqual(['y', 'u2']);

  void controller.setAbout('u1');
  void controller.setAbout('u2');
  await reply(3, page('x'));
  expect([shown(), asked.length]).toEqual(['y', 4]);
});

test('once the last memory here is deleted, the next page takes its place', async () => {
  const { controller, asked, reply, shown } = open();
  await reply(0, page('a', 'next'));
  expect(await controller.delete('a')).toBeUndefined();
  expect(controller.deleted.value).toEqual(new Set('a'));
  controller.shown.value.pages.remove('a');
  expect(asked[1]?.cursor).toBe('next');
  await reply(1, page('b'));
  expect(shown()).toBe('b');
});

test.each([
  [failed('RELAY_TIMEOUT'), '没能删除这条记忆：宿主响应超时'],
  [failed('SOMETHING_NEW'), '没能删除这条记忆：请稍后重试'],
  [failed(), '没能删除这条记忆：请稍后重试'],
  [{ ...failed(), unsent: true }, '连接未就绪，删除未发出'],
])('why a memory was not deleted (%#)', async (result, text) => {
  const { controller, memory, reply } = open();
  await reply(0, page('a'));
  memory.deleteMemory.mockResolvedValue(result);
  memory.listMemory.mockResolvedValue(page('a'));
  const first = controller.delete('a');
  expect(await controller.delete('a')).toBeUndefined();
  expect(await first).toBe(text);
  expect(memory.deleteMemory).toHaveBeenCalledOnce();
  expect([controller.deleting.value.size, controller.deleted.value.size]).toEqual([0, 0]);
});

test.each([
  ['the server', { ...failed(), timedOut: true }],
  ['the host', failed('RELAY_TIMEOUT')],
])('a memory that is gone counts as deleted, though %s did not answer', async (_, result) => {
  const { controller, memory, reply } = open();
  await reply(0, page('ab'));
  memory.deleteMemory.mockResolvedValue(result);
  memory.listMemory.mockResolvedValue(page('b'));
  expect(await controller.delete('a')).toBeUndefined();
  expect(controller.deleted.value).toEqual(new Set('a'));
});

test('without the agent’s friends the member is still there to choose', async () => {
  const { controller } = open();
  await vi.waitFor(() => expect(controller.candidates.value).toMatchObject([{ id: 'me' }]));
});

test.each([
  [new Date(2025, 0, 1, 0, 10), '今天'],
  [new Date(2025, 0, 2, 1), '今天'],
  [new Date(2024, 11, 31, 23, 50), '昨天'],
  [new Date(2024, 11, 30), '2024年12月30日'],
])('the day of %s, on the first of January', (at, label) => {
  expect(dayLabelOf(at.getTime(), new Date(2025, 0, 1, 12).getTime())).toBe(label);
});

test('the day of a memory from the same year', () => {
  expect(dayLabelOf(new Date(2025, 2, 7).getTime(), new Date(2025, 4, 1).getTime())).toBe('3月7日');
});
