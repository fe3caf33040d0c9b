import { expect, test } from 'vitest';
import { seededRandom } from '../../core/testing/seeded_random';
import type { Message } from '../../protocol/message';
import { message, settled } from '../testing/message_stand_ins';
import { inSession, SimulatedChat } from '../testing/simulated_chat';
import { pageSize } from './page_merge';
import { compareMessages } from './timeline';
import { localIdOf } from './unsent_messages';

/** Another first seed, or more runs, look where the usual ones do not; a failure names its seed. */
const firstSeed = Number(process.env.MESSAGES_SEED ?? 1);
const runs = Number(process.env.MESSAGES_RUNS ?? 30);
const stepsOfRun = 400;

class Run {
  readonly chat = new SimulatedChat();
  readonly #random: () => number;
  #open = true;
  #written = 0;

  constructor(seed: number) {
    this.#random = seededRandom(seed);
    this.chat.client.openChannel(this.chat.id);
    this.chat.load();
  }

  /** Each with its weight. */
  readonly #steps: readonly [number, () => void][] = [
    [8, () => this.chat.post(inSession(this.#pick(['none', 'project']) ?? 'none'))],
    [2, () => this.#postMany()],
    [2, () => this.chat.post({ text: '', status: 'streaming', ...inSession(this.chat.scope) })],
    [12, () => this.#growReply()],
    [1, () => this.#withRecent((id) => this.chat.recall(id))],
    [1, () => this.#withRecent((id) => this.chat.edit(id))],
    [0.2, () => this.chat.purge()],
    [25, () => this.chat.deliver()],
    [6, () => this.#withRequest((request) => this.chat.serve(request))],
    [6, () => this.#withRequest((request) => this.chat.reply(request))],
    [1, () => this.#withRequest((request) => this.chat.fail(request))],
    [2, () => this.#page('loadOlder')],
    [1, () => this.#locate()],
    [2, () => this.#page('loadOlderWindow')],
    [4, () => this.#page('loadNewerWindow')],
    [0.5, () => this.chat.client.history.exitWindow(this.chat.id)],
    [2, () => this.chat.client.history.noteReadingBack(this.chat.id, this.#random() < 0.7)],
    [1, () => (this.chat.online ? this.chat.disconnect() : this.chat.reconnect())],
    [1, () => this.chat.switchSession()],
    [1, () => this.#openOrClose()],
    [3, () => this.#write()],
    [1, () => this.#giveUp()],
    [2, () => this.#retry()],
  ];

  step(): void {
    const total = this.#steps.reduce((sum, [weight]) => sum + weight, 0);
    let at = this.#random() * total;
    for (const [weight, step] of this.#steps) {
      at -= weight;
      if (at >= 0) continue;
      step();
      return;
    }
  }

  /** What must hold at any moment. */
  check(): void {
    const { client, id } = this.chat;
    for (const shown of [client.messagesOf(id), client.viewMessagesOf(id)]) {
      expect(new Set(shown.map((one) => one.id)).size).toBe(shown.length);
      const misplaced = shown.find((one, i) => compareMessages(shown[i - 1] ?? one, one) > 0);
      expect(misplaced).toBeUndefined();
    }
    for (const [clientMsgId, { text }] of this.chat.unsent) {
      expect(client.unsentOf(localIdOf(clientMsgId))?.echo.text).toBe(text);
    }
  }

  /** Once all is delivered and paged in, the chat shows what the server has and what waits here. */
  async checkAtRest(): Promise<void> {
    const { chat } = this;
    const { client } = chat;
    if (!this.#open) this.#openOrClose();
    if (!chat.online) chat.reconnect();
    // Until then, what they say may be a guess.
    for (const { id, status } of chat.history) if (status === 'streaming') chat.grow(id, true);
    await this.#calm();
    if (!client.history.isHistoryLoaded(chat.id)) chat.load();
    await this.#calm();
    while (client.history.isWindowMode(chat.id)) {
      const all = chat.inScope(chat.scope).map(({ id }) => id);
      const shown = client.viewMessagesOf(chat.id).map(({ id }) => id);
      const start = all.indexOf(shown[0] ?? '');
      expect(shown).toEqual(all.slice(start, start + shown.length));
      const newer = client.history.loadNewerWindow(chat.id);
      await this.#calm();
      expect(await newer).toBeDefined();
    }
    let added: number | undefined;
    do {
      const older = client.history.loadOlder(chat.id);
      await this.#calm();
      added = await older;
    } while (added);
    const shown = client.messagesOf(chat.id);
    const confirmed = shown.filter((one) => !client.unsentOf(one.id));
    const recent = new Set(confirmed.slice(-pageSize).map(({ id }) => id));
    const facts = ({ id, text, status }: Message) =>
      recent.has(id) || !chat.outdated.has(id) ? `${id} ${status} ${text}` : id;
    expect(confirmed.map(facts)).toEqual(chat.inScope(chat.scope).map(facts));
    const waiting = [...this.chat.unsent].filter(([, { scope }]) => scope === chat.scope);
    const echoes = shown.filter((one) => client.unsentOf(one.id)).map(({ id }) => id);
    expect(echoes.sort()).toEqual(waiting.map(([id]) => localIdOf(id)).sort());
  }

  async #calm(): Promise<void> {
    while (this.chat.events.length > 0 || this.chat.requests.length > 0) {
      while (this.chat.events.length > 0) this.chat.deliver();
      for (const request of [...this.chat.requests]) {
        this.chat.serve(request);
        this.chat.reply(request);
      }
      await settled();
    }
  }

  #pick<T>(list: readonly T[]): T | undefined {
    return list[Math.floor(this.#random() * list.length)];
  }

  /** More than a page at once, as happens while the link is down. */
  #postMany(): void {
    for (let i = 0; i < 60; i++) this.chat.post(inSession(i % 4 ? this.chat.scope : 'project'));
  }

  #growReply(): void {
    const streaming = this.chat.history.filter(({ status }) => status === 'streaming');
    const reply = this.#pick(streaming);
    if (reply) this.chat.grow(reply.id, this.#random() < 0.1);
    if (reply && this.#random() < 0.3) this.chat.repeatBeginning(reply.id);
  }

  #withRecent(change: (id: string) => void): void {
    const done = this.chat.history.slice(-70).filter(({ status }) => status === 'done');
    const one = this.#pick(done);
    if (one) change(one.id);
  }

  #withRequest(work: (request: SimulatedChat['requests'][number]) => void): void {
    const request = this.#pick(this.chat.requests);
    if (request) work(request);
  }

  #page(load: 'loadOlder' | 'loadOlderWindow' | 'loadNewerWindow'): void {
    this.chat.client.history[load](this.chat.id).catch(() => {});
  }

  #locate(): void {
    const target = this.#pick(this.chat.inScope(this.chat.scope));
    if (target) this.chat.locate(target.id).catch(() => {});
  }

  #openOrClose(): void {
    const { client, id } = this.chat;
    if (this.#open) client.closeChannel(id);
    else client.openChannel(id);
    this.#open = !this.#open;
    if (this.#open && !client.history.isHistoryLoaded(id)) this.chat.load();
  }

  #write(): void {
    const { client, id: channelId, scope } = this.chat;
    const clientMsgId = `w${++this.#written}`;
    const text = `written ${clientMsgId}`;
    const ts = (client.messagesOf(channelId).at(-1)?.ts ?? 0) + 1;
    const echo = message(localIdOf(clientMsgId), ts, { text, senderId: 'me' });
    this.chat.unsent.set(clientMsgId, { text, scope });
    client.own.appendLocalMessage(echo, { clientMsgId });
    this.#transmit(clientMsgId, text);
  }

  #transmit(clientMsgId: string, text: string): void {
    const { chat } = this;
    if (!chat.online) chat.client.own.markSendFailed(localIdOf(clientMsgId));
    // Some frames are lost on their way, and some answers.
    else if (this.#random() < 0.8) chat.accept(text, clientMsgId);
  }

  /** No answer came in time. */
  #giveUp(): void {
    const one = this.#pick([...this.chat.unsent.keys()]);
    if (one) this.chat.client.own.markSendFailed(localIdOf(one));
  }

  #retry(): void {
    const { client, id } = this.chat;
    const failed = client.messagesOf(id).filter((one) => client.sendStateOf(one.id) === 'failed');
    const one = client.unsentOf(this.#pick(failed)?.id ?? '');
    // Sent again while the session changes, it belongs to the other one and yet stays on show where it was written.
    if (!one || one.scope !== this.chat.scope) return;
    client.own.markSending(one.echo.id);
    this.#transmit(one.clientMsgId, one.echo.text);
  }
}

test('whatever comes in whatever order, a chat keeps its order and all that was written', async () => {
  for (let seed = firstSeed; seed < firstSeed + runs; seed++) {
    const run = new Run(seed);
    let step = 0;
    try {
      for (; step < stepsOfRun; step++) {
        run.step();
        await settled();
        run.check();
      }
      await run.checkAtRest();
      run.chat.switchSession();
      await run.checkAtRest();
    } catch (error) {
      console.error(`MESSAGES_SEED=${seed} fails at step ${step} of ${stepsOfRun}`);
      throw error;
    }
  }
}, 600_000);
