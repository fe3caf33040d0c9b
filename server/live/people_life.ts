/*
 * Gives the human users without an account some life of their own. One self-renewing timer
 * switches a random one of them on or off and starts a scripted chat in a busy group, while a
 * listener on posted messages lets a person written to by an account holder reply after a few
 * seconds. All delays go through one helper, which keeps the pending timers so that they can be
 * cancelled together.
 */
import type { Random } from '../core/random';
import type { TalkDeck } from '../seed/talk';
import type { Channel } from '../world/channel';
import type { Message } from '../world/message';
import { post } from '../world/posting';
import { setOnline } from '../world/presence';
import type { User } from '../world/user';
import type { World } from '../world/world';

const SECOND = 1000;

const REPLIES: readonly string[] = [
  '好的',
  '收到，我看一下',
  '哈哈好',
  '可以，晚点给你',
  '我在路上，十分钟后回你',
  '没问题 👌',
  '这个我得想想',
  '行，就这么办',
  '明天当面说？',
  '谢谢！帮大忙了',
  '嗯嗯，我也是这么想的',
  '刚开完会，现在看',
];

/** People answer when they are written to, and now and then begin to talk by themselves. */
export class PeopleLife {
  private readonly timers = new Set<NodeJS.Timeout>();

  constructor(
    private readonly world: World,
    private readonly random: Random,
    private readonly deck: TalkDeck,
  ) {
    world.posted.add((channel, message) => this.onPosted(channel, message));
    this.later(20, 60, () => this.liveOn());
  }

  close(): void {
    for (const timer of this.timers) clearTimeout(timer);
  }

  private liveOn(): void {
    // Nothing stirs while no account holder is online, but the next round is planned below in
    // either case, so the loop goes on.
    if ([...this.world.accounts.keys()].some((id) => this.world.user(id).online)) {
      const stranger = this.random.pick(this.others());
      setOnline(this.world, stranger, !stranger.online);
      this.talk();
    }
    this.later(25, 80, () => this.liveOn());
  }

  /** A few lines of talk in one of the livelier groups. */
  private talk(): void {
    const groups = [...this.world.channels.values()].filter(
      ({ channelType, status, messages }) =>
        channelType === 'group' && status === 'active' && messages.length > 100,
    );
    const channel = this.random.pick(groups);
    const speakers = [...channel.members.keys()]
      .map((id) => this.world.user(id))
      .filter((user) => this.isOther(user));
    const cast = this.random.sample(speakers, 4);
    // Line n is posted between 6n and 6n + 4 seconds from now, say 0 to 4 and then 6 to 10, so the
    // windows do not overlap and the lines keep their order.
    for (const [index, { speaker, text }] of this.deck.next().slice(0, 4).entries()) {
      // The remainder folds the script's speakers onto a smaller cast: with three people, speaker
      // 4 becomes the second. An empty cast gives NaN as index, hence no sender and no post.
      const sender = cast[speaker % cast.length];
      if (sender)
        this.later(index * 6, index * 6 + 4, () => post(this.world, channel, sender, { text }));
    }
  }

  private onPosted(channel: Channel, message: Message): void {
    const peer = this.world.users.get(channel.peerOf(message.senderId) ?? '');
    // The sender must have an account and the peer must not. A reply posted below therefore sets
    // off no further reply, and two such people cannot answer each other without end.
    if (!this.world.accounts.has(message.senderId) || !peer || !this.isOther(peer)) return;
    if (message.msgType === 'system' || this.random.chance(0.2)) return;
    const text = this.random.pick(REPLIES);
    this.later(3, 9, () => post(this.world, channel, peer, { text }));
  }

  /** People whom nobody plays by signing in. */
  private isOther = (user: User) =>
    user.memberType === 'human' && !this.world.accounts.has(user.id);

  /**
   * isOther is handed to filter without its object, so it has to stay an arrow function that keeps
   * this.
   */
  private others = () => [...this.world.users.values()].filter(this.isOther);

  private later(fromSeconds: number, toSeconds: number, act: () => void): void {
    const wait = this.random.between(fromSeconds * SECOND, toSeconds * SECOND);
    const timer = setTimeout(() => {
      this.timers.delete(timer);
      act();
    }, wait);
    // unref returns the timer itself, so the set holds the same object that the callback deletes,
    // and a pending wait does not keep the process alive.
    this.timers.add(timer.unref());
  }
}
