/*
 * Drives a HeardMessages through a test chat: messages arrive, one grows in pieces, and the texts
 * said are collected as they come. Between the steps it waits for `settled`, since the chat hands
 * on its deltas in a microtask.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { message, messages, settled } from '../../../data/testing/message_stand_ins';
import { TestChat } from '../testing/test_chat';
import { HeardMessages } from './heard_messages';

beforeEach(() => {
  // Just the timeouts are faked, so microtasks still run and the silence comes when the test asks
  // for it.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
});

test('says what others write while the chat is open, each message once and when it is whole', async () => {
  const world = new TestChat();
  const chat = await world.openWith(messages(1, 3));
  const heard = new HeardMessages(chat);
  const said: string[] = [];
  heard.said.listen((all, before) => {
    // The list keeps earlier texts until the silence, so those already in `before` are left out by
    // identity.
    for (const one of all) if (!before.includes(one)) said.push(one.text);
  });

  chat.writing.send({ text: '在吗' });
  world.arrive(message('mine', 4, { senderId: 'me' }));
  world.arrive(message('m5', 5, { senderName: '林见', text: '**在**' }));
  world.arrive(message('m6', 6, { senderName: '林见', msgType: 'image' }));
  const agent = { senderId: 'agent_a', senderName: '阿启', senderType: 'agent' } as const;
  world.arrive(message('answer', 7, { ...agent, text: '', status: 'streaming' }));
  await settled();
  // What the member wrote and the answer that still streams are absent; splice empties the
  // collection for the next step.
  expect(said.splice(0)).toEqual(['林见：在', '林见：[图片]']);

  world.write('answer', 1, '明天');
  await settled();
  expect(said).toEqual([]);
  world.write('answer', 2, '发布', true);
  await settled();
  expect(said).toEqual([expect.stringMatching(/^阿启：.*发布$/)]);

  // Who reads on finds it in the conversation alone.
  vi.runAllTimers();
  expect(heard.said.value).toEqual([]);
  heard.dispose();
  chat.dispose();
});
