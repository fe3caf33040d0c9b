import { expect, onTestFinished, test, vi } from 'vitest';
import { message, messages, settled } from '../../../data/testing/message_stand_ins';
import type { Message } from '../../../protocol/message';
import {
  ClientMessageUpdatedEnvelope,
  ClientMsgRecalledEnvelope,
} from '../../../protocol/server_envelopes';
import { TestChat } from '../testing/test_chat';
import type { ChatViewController } from './chat_view_controller';

const berr = '执行出错：积分余额不足，请充值后重试（INSUFFICIENT_CREDITS）';

/** Random numbers from 0 to below 1, the same for the same seed. */
function generator(seed: number): () => number {
  let state = seed;
  return () => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fffffff;
    return state / 0x80000000;
  };
}

/** All that the list shows, a line for each row. */
function shownBy(chat: ChatViewController): readonly string[] {
  const rows = new Map<string, { readonly value: unknown }>([
    ...chat.messageRows,
    ...chat.separatorRows,
    ...chat.thinkingRows,
    ...chat.bgWorkRows,
  ]);
  expect(rows.size).toBe(chat.keys.value.length);
  return chat.keys.value.map((key) => `${key} ${JSON.stringify(rows.get(key)?.value)}`);
}

class Run {
  readonly world = new TestChat({ memberCount: 3 });
  readonly #random: () => number;
  #count = 100;
  #seq = 0;

  constructor(seed: number) {
    this.#random = generator(seed);
    const agents = ['agent_1', 'agent_2'].map((id) => ({ id, name: id }));
    this.world.myAgents.set({ agents, nextCursor: undefined } as never, []);
  }

  readonly #steps: readonly (() => void)[] = [
    () => this.#arrive({ senderId: this.#pick('li', 'han', 'me') }),
    () =>
      this.#arrive({ senderId: 'li', senderName: this.#pick('李雷', '李磊'), mentions: ['han'] }),
    () => this.#arrive({ ...this.#agent, status: 'streaming', text: '' }),
    () => this.#arrive({ ...this.#agent, text: berr }),
    () => this.#arrive({ msgType: 'missionCard', cardPayload: { coordinatorAgentId: 'agent_1' } }),
    () => this.world.write(this.#recent.id, ++this.#seq, 'x', this.#random() < 0.2),
    () => this.world.write(this.#recent.id, ++this.#seq, 'x'),
    () => this.#confirm(),
    () => this.#chat?.writing.send({ text: 'hello' }),
    () =>
      this.#change(({ id }) => {
        const recalled = { channelId: 'c', messageId: id, byId: 'li', byName: 'x' };
        this.world.messages.applyRecall(ClientMsgRecalledEnvelope.of(recalled));
      }),
    () =>
      this.#change((one) => {
        const edited = { ...one, text: this.#pick('edited', berr) };
        const updated = { channelId: 'c', message: edited };
        this.world.messages.applyMessageUpdated(ClientMessageUpdatedEnvelope.of(updated));
      }),
    () => {
      const busyChannelIds = this.#random() < 0.5 ? ['c'] : [];
      const anyBusy = busyChannelIds.length > 0;
      this.world.agentDoes(this.#agent.senderId, { state: 'online', anyBusy, busyChannelIds });
    },
    () =>
      this.world.messages.history.prependHistory(
        'c',
        messages(this.#count - 100, this.#count - 98),
      ),
    () => {
      vi.setSystemTime(Date.now() + 86_400_000);
      this.#chat?.setToday(Date.now());
    },
  ];
  #chat?: ChatViewController;

  /** Whatever happens, rows that were kept up to date are those of a chat that is opened now. */
  async check(): Promise<void> {
    const chat = await this.world.openWith(messages(90, 99));
    this.#chat = chat;
    for (let step = 0; step < 200; step++) {
      // Several things can happen in one turn.
      do this.#steps[Math.floor(this.#random() * this.#steps.length)]?.();
      while (this.#random() < 0.4);
      await settled();
      const fresh = this.world.open();
      expect(shownBy(chat)).toEqual(shownBy(fresh));
      fresh.dispose();
    }
  }

  get #agent() {
    const senderId = this.#pick('agent_1', 'agent_2');
    return { senderId, senderName: senderId, senderType: 'agent' };
  }

  get #recent(): Message {
    const shown = this.world.messages.viewMessagesOf('c');
    return shown[shown.length - 1 - Math.floor(this.#random() * 6)] as Message;
  }

  #pick<T>(...from: T[]): T {
    return from[Math.floor(this.#random() * from.length)] as T;
  }

  #arrive(values: Partial<Message>): void {
    // Some come late, to a place among the others.
    const ts = Date.now() - (this.#random() < 0.2 ? 5 : 0) + this.#count;
    this.world.arrive(message(`n${++this.#count}`, ts, values));
  }

  #change(work: (one: Message) => void): void {
    const one = this.#recent;
    if (!one.id.startsWith('local-')) work(one);
  }

  #confirm(): void {
    const sent = this.world.frames.shift();
    if (!sent) return;
    const ts = Date.now() - 1000 * this.#random();
    const copy = message(`n${++this.#count}`, ts, { senderId: 'me', text: sent.text });
    this.world.arrive(copy, sent.clientMsgId);
  }
}

test('a list that is kept up to date is the one that a fresh start shows', async () => {
  // Midnight comes as one of the steps, and not in the middle of them.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  for (let seed = 1; seed <= 6; seed++) await new Run(seed).check();
});
