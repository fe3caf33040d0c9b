/*
 * Turns messages from people into visible agent work. A posted message is queued at the desk of
 * each addressed agent that is available; work empties that queue one message at a time, and
 * answer goes through thinking, tool steps and a streamed reply, reporting to the watches and
 * updating presence on the way. One AbortSignal per message runs through all of this. Stop, reset
 * and close abort it, which ends the current pause without an exception, so the code after a pause
 * has to check the signal itself.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import type { Random } from '../core/random';
import type { Channel } from '../world/channel';
import { raiseDecisions } from '../world/decisions';
import type { Message } from '../world/message';
import { post } from '../world/posting';
import { agentPresence, tellAgentPresence, type WorkSession } from '../world/presence';
import type { User } from '../world/user';
import type { World } from '../world/world';
import { type Answer, answerTo } from './answers';
import type { Watches } from './session_commands';
import { keepProduct, type WorkStep, workFor } from './work_steps';

/** Milliseconds of natural work: before the first word, for a tool, between two pieces of text. */
const THINKING_MS = 900;
const TOOL_MS = 700;
const PIECE_MS = 45;

/**
 * One agent's place in one channel. `running` is set while a message is being answered, and it
 * decides whether a new message starts the work or just joins the queue.
 */
interface Desk {
  readonly session: WorkSession;
  readonly waiting: Message[];
  running?: AbortController;
}

/**
 * Agents at work: each takes the messages of a conversation one after another, thinks, uses its
 * tools and streams its answer. `pace` stretches the natural times; 0 lets tests run without waiting.
 */
export class AgentDesk {
  /**
   * Keyed by `agentId|channelId`; stop and reset build the same key.
   */
  private readonly desks = new Map<string, Desk>();
  private closed = false;

  constructor(
    private readonly world: World,
    private readonly watches: Watches,
    private readonly random: Random,
    private readonly pace: number,
  ) {
    // Creating the desk is enough to make the agents listen.
    world.posted.add((channel, message) => this.onPosted(channel, message));
  }

  close(): void {
    // Aborting ends the current answer only; this flag keeps work from going on with the next
    // message in the queue.
    this.closed = true;
    for (const desk of this.desks.values()) desk.running?.abort();
  }

  /** Cuts the work short: what was written so far stays, what waited is dropped. */
  stop(agentId: string, channelId: string, by: User): void {
    const desk = this.desks.get(`${agentId}|${channelId}`);
    if (!desk?.running) return;
    // The queue has to be empty by the time the aborted answer returns, or work would take the
    // next message from it.
    desk.waiting.length = 0;
    desk.running.abort();
    this.note('sessionStop', agentId, channelId, by);
  }

  /** Begins the conversation's session afresh. */
  reset(agentId: string, channelId: string, by: User): void {
    const desk = this.desks.get(`${agentId}|${channelId}`);
    if (desk) {
      desk.waiting.length = 0;
      desk.running?.abort();
      desk.session.turnCount = 0;
    }
    // Unlike a stop, a reset is noted in the channel even if the agent has no desk there yet.
    this.note('sessionReset', agentId, channelId, by);
  }

  /**
   * Posts in the name of the person who acted. The type `system` matters: onPosted skips it, so
   * the note doesn't set an agent to work.
   */
  private note(sysEvent: string, agentId: string, channelId: string, by: User): void {
    const channel = this.world.channels.get(channelId);
    if (!channel) return;
    const agentName = this.world.user(agentId).name;
    const what = sysEvent === 'sessionStop' ? '停止了当前工作' : '重建了会话';
    post(this.world, channel, by, {
      msgType: 'system',
      text: `${by.name} ${what}`,
      projectKey: channel.projectKey,
      cardPayload: { sysEvent, actorId: by.id, actorName: by.name, agentId, agentName },
    });
  }

  private onPosted(channel: Channel, message: Message): void {
    // Without this an agent's own reply could set agents to work again.
    if (message.senderType !== 'human' || message.msgType === 'system') return;
    for (const agentId of this.addressedBy(channel, message)) {
      // A message to an agent in any other state is not queued for later. `executing` has to pass,
      // or a busy agent would miss what comes in meanwhile.
      if (!['online', 'executing'].includes(agentPresence(this.world, agentId).state)) continue;
      const desk = this.deskOf(agentId, channel, message.projectKey);
      desk.waiting.push(message);
      // The message is already queued, so a busy desk reaches it after the current answer. The
      // `steer` event just informs the watchers; it doesn't change the answer being written.
      if (desk.running) {
        this.watches.tell(desk.session, {
          type: 'steer',
          detail: `${message.senderName}: ${message.text}`,
        });
      } else void this.work(channel, desk);
    }
  }

  /** In a direct chat the agent itself, in a group those that are mentioned. */
  private addressedBy(channel: Channel, message: Message): string[] {
    const peerId = channel.peerOf(message.senderId);
    if (peerId) return this.world.agents.has(peerId) ? [peerId] : [];
    const agents = [...channel.members.keys()].filter((id) => this.world.agents.has(id));
    // Mentioning everybody wakes at most two agents, the first in the order of the members.
    if (message.mentions?.includes('all')) return agents.slice(0, 2);
    return agents.filter((id) => message.mentions?.includes(id));
  }

  private deskOf(agentId: string, channel: Channel, projectId: string | undefined): Desk {
    const key = `${agentId}|${channel.id}`;
    const known = this.desks.get(key);
    // A desk serves one project at a time. When the project changes, a matching session is looked
    // up in the world before a new one is made, so going back to an earlier project continues its
    // turnCount.
    if (known && known.session.projectId === projectId) return known;
    const session =
      this.world.sessions.find(
        (one) =>
          one.agentId === agentId && one.channelId === channel.id && one.projectId === projectId,
      ) ?? this.newSession(agentId, channel.id, projectId);
    const desk: Desk = { session, waiting: [] };
    this.desks.set(key, desk);
    return desk;
  }

  private newSession(agentId: string, channelId: string, projectId?: string): WorkSession {
    const session: WorkSession = {
      agentId,
      channelId,
      projectId,
      state: 'standby',
      lastActiveTs: Date.now(),
      turnCount: 0,
    };
    this.world.sessions.push(session);
    return session;
  }

  private async work(channel: Channel, desk: Desk): Promise<void> {
    for (let message = desk.waiting.shift(); message && !this.closed; ) {
      // A new controller for each message, since an aborted one stays aborted.
      const running = new AbortController();
      desk.running = running;
      await this.answer(channel, desk.session, message, running.signal);
      // No await lies between this and taking the next message. So onPosted can't find the desk
      // idle while messages are left, and no second loop starts beside this one.
      desk.running = undefined;
      message = desk.waiting.shift();
    }
  }

  private async answer(
    channel: Channel,
    session: WorkSession,
    message: Message,
    signal: AbortSignal,
  ): Promise<void> {
    const agent = this.world.user(session.agentId);
    const answer = answerTo(message, agent, this.random);
    this.watches.tell(session, {
      type: 'turn_start',
      detail: `${message.senderName}：${message.text.slice(0, 60)}`,
    });
    this.show(session, 'executing', '正在理解你的消息');
    await this.pause(THINKING_MS, signal);
    // After an abort the remaining steps return at once, so the loop needs no check of its own.
    for (const step of workFor(message.text, answer)) await this.take(step, session, signal);
    if (!signal.aborted) {
      this.show(session, 'executing', '正在写回复');
      const reply = await this.write(channel, agent, message, answer, signal);
      // Checked again because the cut may come during the writing. The partial reply then stays,
      // but raises no decisions and plans no job.
      if (answer.questions && !signal.aborted) {
        raiseDecisions(this.world, reply, message.senderId, answer.questions);
      }
      if (answer.job && !signal.aborted) this.plan(agent.id, answer.job);
      if (!signal.aborted) {
        this.watches.tell(session, { type: 'assistant_text', detail: reply.text });
      }
    }
    // Reached after a cut as well: the turn counts, the agent returns to standby, and watchers get
    // a `turn_end` for their `turn_start`.
    session.turnCount++;
    this.show(session, 'standby');
    this.watches.tell(session, {
      type: 'turn_end',
      detail: signal.aborted ? '已停止' : undefined,
    });
  }

  private plan(agentId: string, { text, cron }: NonNullable<Answer['job']>): void {
    // Hour 33 of today rolls over, so the first run falls on 09:00 tomorrow in the server's local
    // time.
    this.world.cronJobs.push({
      jobId: this.world.ids.next('job'),
      agentId,
      kind: 'recurring',
      text,
      cron,
      notify: true,
      enabled: true,
      // Tomorrow at nine.
      nextRunAtMs: new Date().setHours(24 + 9, 0, 0, 0),
      createdAtMs: Date.now(),
    });
  }

  private async take(step: WorkStep, session: WorkSession, signal: AbortSignal): Promise<void> {
    if (signal.aborted) return;
    const { thought, failsFirst, makes } = step;
    if (thought) {
      this.watches.tell(session, { type: 'thinking', detail: thought });
      await this.pause(THINKING_MS, signal);
    }
    // The same tool is shown twice: first ending in `fail` with this text as its error, then,
    // after a `retry` event, ending in `ok`.
    if (failsFirst) {
      await this.runTool(step, session, signal, { outcome: 'fail', errorSummary: failsFirst });
      if (signal.aborted) return;
      this.watches.tell(session, { type: 'retry', detail: '换一条线路再试一次' });
    }
    const attachment = makes && keepProduct(this.world, session.channelId, makes);
    await this.runTool(step, session, signal, { outcome: 'ok', attachment });
  }

  /** One that is cut short never tells of its end. */
  private async runTool(
    { tool: name, args: argsSummary, doing, effort = 1 }: WorkStep,
    session: WorkSession,
    signal: AbortSignal,
    end: Readonly<Record<string, unknown>>,
  ): Promise<void> {
    if (signal.aborted) return;
    this.show(session, 'executing', doing);
    const tool = { name, argsSummary };
    this.watches.tell(session, { type: 'tool_start', tool });
    const begun = Date.now();
    // With an effort of 2 and a pace of 1 this takes 840 to 1960 milliseconds.
    await this.pause(TOOL_MS * effort, signal);
    if (signal.aborted) return;
    const durationMs = Date.now() - begun;
    this.watches.tell(session, { type: 'tool_end', tool: { ...tool, durationMs, ...end } });
  }

  /** Posts an empty message and fills it piece by piece; a cut leaves it done as far as it came. */
  private async write(
    channel: Channel,
    agent: User,
    asked: Message,
    answer: Answer,
    signal: AbortSignal,
  ): Promise<Message> {
    const reply = post(this.world, channel, agent, {
      status: 'streaming',
      projectKey: asked.projectKey,
    });
    // Counts the patches of this one reply, starting at 1, so that clients can put them in order.
    let seq = 0;
    const patch = (text: string, done: boolean) => {
      reply.text += text;
      if (done) reply.status = 'done';
      // The members are read anew for each patch, so somebody who joins halfway gets the rest.
      this.world.push(channel.members.keys(), 'msg.patch', {
        channelId: channel.id,
        messageId: reply.id,
        seq: ++seq,
        text,
        done,
        orderSeq: reply.orderSeq,
      });
    };
    for (const piece of this.piecesOf(answer.text)) {
      await this.pause(PIECE_MS, signal);
      // Leaves the loop, not the method: the closing patch below is still needed.
      if (signal.aborted) break;
      patch(piece, false);
    }
    // Carries no text and just marks the end, after a cut too. It is skipped if the status has
    // been changed elsewhere in the meantime.
    if (reply.status === 'streaming') patch('', true);
    return reply;
  }

  private *piecesOf(text: string): Generator<string> {
    // Spreading splits by code point, so an emoji made of a surrogate pair isn't torn between two
    // pieces.
    const characters = [...text];
    while (characters.length > 0) {
      yield characters.splice(0, this.random.between(2, 9)).join('');
    }
  }

  /**
   * Leaving out `currentAction` clears the old one, as the return to standby does.
   */
  private show(session: WorkSession, state: WorkSession['state'], currentAction?: string): void {
    session.state = state;
    session.currentAction = currentAction;
    session.lastActiveTs = Date.now();
    tellAgentPresence(this.world, session.agentId);
  }

  /** Ends early, without a failure, when the work is cut short. */
  private async pause(ms: number, signal: AbortSignal): Promise<void> {
    // Varies the time by 0.6 to 1.4: 900 milliseconds become 540 to 1260 at a pace of 1, and none
    // at 0.
    const natural = ms * (0.6 + this.random.next() * 0.8);
    // An abort rejects the sleep, and the catch turns that into a normal return. With `ref: false`
    // a pending pause doesn't keep the process alive.
    await sleep(natural * this.pace, undefined, { signal, ref: false }).catch(() => undefined);
  }
}
