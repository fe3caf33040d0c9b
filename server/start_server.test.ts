/*
 * Runs one real server for the whole file and checks it from outside, through REST calls and live
 * sockets of the members `demo` and `demo2`. Where a test needs a cause that no call gives, it
 * reaches into `server.world` or `server.faults` and then looks at what the members receive. The
 * state is shared: messages, sessions and sockets of one test are still there in the next, so
 * tests use sessions, accounts or message ids of their own where it matters. The live tests need
 * the sockets that their `beforeAll` opens.
 */
import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from 'vitest';
import { type RunningServer, startServer } from './start_server';
import { TestMember } from './test_member';
import { post } from './world/posting';

/**
 * Names the shape the tests expect of an answer. `get` casts without checking, so a field that the
 * server does not send shows up as undefined and not as an error.
 */
interface Row {
  readonly id: string;
  readonly name: string;
  readonly peerId?: string;
  readonly unreadCount: number;
  readonly openDecisions: number;
  readonly lastMessage?: Message;
}
/**
 * `ts` and `orderSeq` together mark a place in the history; paging sends both back.
 */
interface Message {
  readonly id: string;
  readonly text: string;
  readonly ts: number;
  readonly orderSeq: number;
  readonly status: string;
  readonly msgType: string;
}

interface Friend {
  readonly name: string;
  readonly remark?: string;
}

let server: RunningServer;
let demo: TestMember;
let demo2: TestMember;

beforeAll(async () => {
  // Without life nobody writes unasked, so totals, order and unread counts change only through the
  // tests. Pace 0 keeps agents' answers well within the three seconds that `next` waits.
  server = await startServer({ port: 0, pace: 0, life: false });
  demo = await TestMember.signIn(server, 'demo');
  demo2 = await TestMember.signIn(server, 'demo2');
});
// All tests share the server, so a fault set in one must not last into the next.
afterEach(() => server.faults.clear());
afterAll(() => server.close());

/**
 * Works for people and agents alike, as the peer is just a user id. Tests call it again for the
 * same pair instead of passing the id on.
 */
const idOfChatWith = async (member: TestMember, peerId: string) => {
  const { body } = await member.call('POST', '/api/dms', { targetUserId: peerId });
  return (body.data as { channelId: string }).channelId;
};

describe('paging', () => {
  it('gives every conversation once, also when one moves to the top meanwhile', async () => {
    // Strict comparison with false drops two groups at once: conversations hidden by the member,
    // and those without the member, where the lookup gives undefined.
    const mine = [...server.world.channels.values()].filter(
      (channel) => channel.members.get(demo.id)?.hidden === false,
    );
    const seen: string[] = [];
    let cursor: string | undefined;
    do {
      const path = `/api/channels?view=page${cursor ? `&cursor=${cursor}` : ''}`;
      const page = await demo.get<{ channels: Row[]; nextCursor?: string }>(path);
      // Only after the first page, while the cursor for the second is already given out. The last
      // row of that page jumps to the top, so a cursor that looked up the row's present place
      // would start over and give rows twice.
      if (!cursor) {
        const moving = server.world.channels.get(page.channels.at(-1)?.id ?? '');
        if (moving) post(server.world, moving, server.world.user(demo.id), { text: '顶一下' });
      }
      seen.push(...page.channels.map((channel) => channel.id));
      cursor = page.nextCursor;
    } while (cursor);
    // Two empty lists would be equal as well, so the comparison below proves something only with
    // enough rows.
    expect(seen.length).toBeGreaterThan(120);
    // Sorting takes the order out of the comparison but keeps duplicates, so a repeated row fails
    // just like a missing one.
    expect(seen.sort()).toEqual(mine.map((channel) => channel.id).sort());
  });

  it('walks a long history backwards and forwards without gaps or repeats', async () => {
    const path = '/api/channels/ch_product/messages?limit=50';
    const total = server.world.channels.get('ch_product')?.messages.length ?? 0;
    // Collects what lies strictly beyond `from`, which is itself not part of the result. An empty
    // page leaves `place` undefined and ends the loop.
    const walk = async (direction: 'before' | 'after', from: Message) => {
      const found: number[] = [];
      for (let place: Message | undefined = from; place; ) {
        const { ts, orderSeq } = place;
        const query = `&${direction}Ts=${ts}&${direction}Seq=${orderSeq}`;
        const page: Message[] = await demo.get(path + query);
        found.push(...page.map((message) => message.orderSeq));
        // Pages run from old to new in both directions, so going back continues from the first
        // message and going forward from the last.
        place = direction === 'before' ? page[0] : page.at(-1);
      }
      // Walking back adds the newer pages first, such as 21 to 70 and then 1 to 20. The comparator
      // is needed because the default sort compares as text and puts 10 before 9.
      return found.sort((a, b) => a - b);
    };
    const newest = await demo.get<Message[]>(path);
    const older = await walk('before', newest[0] as Message);
    // With 120 messages the newest page holds 71 to 120, so the walk back from 71 must find
    // exactly 1 to 70.
    expect(older).toEqual(Array.from({ length: total - 50 }, (_, index) => index + 1));
    const [first] = await demo.get<Message[]>(`${path}&afterTs=0&afterSeq=0`);
    // The walk starts at message 1 and leaves it out, hence the expected numbers begin at 2.
    const later = await walk('after', first as Message);
    expect(later).toEqual(Array.from({ length: total - 1 }, (_, index) => index + 2));
  });

  it('lists friends by the pinyin of what the member calls them', async () => {
    const names: string[] = [];
    // The empty string stands for the first page and adds nothing to the query. The last page has
    // no `nextCursor`, so undefined ends the loop although the type says string.
    for (let cursor = ''; cursor !== undefined; ) {
      const path = `/api/friends?view=page&limit=40${cursor && `&cursor=${cursor}`}`;
      const page = await demo.get<{ friends: Friend[]; nextCursor: string }>(path);
      names.push(...page.friends.map(({ name, remark }) => remark ?? name));
      cursor = page.nextCursor;
    }
    // Only names that begin with a Chinese character are compared; where the others stand in the
    // list is left open.
    const chinese = names.filter((name) => /^\p{Script=Han}/u.test(name));
    expect(chinese.length).toBeGreaterThan(80);
    // The right side sorts a copy, as sorting `chinese` itself would make both sides equal
    // whatever the server sent.
    expect(chinese).toEqual([...chinese].sort(new Intl.Collator('zh').compare));
  });

  it('refuses a cursor that it did not give', async () => {
    const { status, body } = await demo.call('GET', '/api/channels?view=page&cursor=nonsense');
    expect([status, body.code]).toEqual([400, 'CURSOR_INVALID']);
  });
});

describe('sign-in', () => {
  // Uses plain `fetch` because a `TestMember` sends its token with each call, and here the header
  // has to be absent or stale.
  const codeOf = async (path: string, headers: Record<string, string> = {}) => {
    const response = await fetch(server.url + path, { headers });
    return [response.status, ((await response.json()) as { code: string }).code];
  };

  it('tells a missing token from one that is no longer good', async () => {
    expect(await codeOf('/api/channels')).toEqual([401, 'AUTH_REQUIRED']);
    // A second session of the same account: logging out `demo` itself would break the later tests.
    // The last check shows that the other session lives on.
    const leaving = await TestMember.signIn(server, 'demo');
    expect((await leaving.call('POST', '/api/auth/logout', {})).status).toBe(200);
    const headers = { authorization: `Bearer ${leaving.token}` };
    expect(await codeOf('/api/channels', headers)).toEqual([401, 'AUTH_TOKEN_INVALID']);
    expect((await demo.call('GET', '/api/channels/badge')).status).toBe(200);
  });

  it('ends where the call brings no body', async () => {
    const leaving = await TestMember.signIn(server, 'demo');
    // Without a body the call also sends no content type; the server puts an empty object in its
    // place.
    expect((await leaving.call('POST', '/api/auth/logout')).status).toBe(200);
    expect((await leaving.call('GET', '/api/channels/badge')).status).toBe(401);
  });

  it('does not sign anybody out for a wrong password', async () => {
    const { status, body } = await demo.call('POST', '/api/auth/login', {
      account: 'demo',
      password: 'wrong',
    });
    expect(status).toBe(401);
    // A wrong password shares the status 401 with a dead session, so the code alone tells a client
    // that its own session still holds.
    expect(['AUTH_REQUIRED', 'AUTH_TOKEN_INVALID']).not.toContain(body.code);
  });

  it('admits to files with a ticket only', async () => {
    // Takes the origin off the picture's address so that it can be asked of this server's own
    // port.
    const avatar = new URL(`${server.world.user('usr_demo').avatar}`).pathname;
    expect(await codeOf(avatar)).toEqual([401, 'MEDIA_TICKET_REQUIRED']);
    expect(await codeOf(`${avatar}?mt=old`)).toEqual([403, 'MEDIA_TICKET_INVALID']);
    const { ticket } = await demo.get<{ ticket: string }>('/api/auth/media-ticket');
    const picture = await fetch(`${server.url}${avatar}?mt=${ticket}`);
    expect([picture.status, picture.headers.get('content-type')]).toEqual([200, 'image/png']);
  });
});

describe('live link', () => {
  beforeAll(async () => {
    expect(await demo.connect()).toMatchObject({ ok: true });
    expect(await demo2.connect()).toMatchObject({ ok: true });
  });

  it('refuses a socket with a foreign token', async () => {
    const stranger = await TestMember.signIn(server, 'demo');
    // The token is good but belongs to `demo2`, while the envelope names the id of `demo`.
    expect(await stranger.connect(demo2.token)).toMatchObject({
      ok: false,
      code: 'AUTH_TOKEN_INVALID',
    });
  });

  it('brings a message to both members once, however often it is sent', async () => {
    const channelId = await idOfChatWith(demo, demo2.id);
    const frame = { channelId, text: '收到请回复', clientMsgId: 'c-1-abcdef' };
    demo.send('msg.send', frame);
    const own = await demo.next('msg.new', (one) => one.clientMsgId === frame.clientMsgId);
    const theirs = await demo2.next('msg.new', (one) => one.channelId === channelId);
    // The sender gets the message back as well, with its `clientMsgId` to match it to what was
    // sent; the other member gets the same message without that id.
    expect(theirs.message).toEqual(own.message);
    expect(theirs.clientMsgId).toBeUndefined();

    // The same `clientMsgId` once more, as after a lost answer. `next` has taken the first echo
    // out, so this one has to be a new envelope carrying the stored message.
    demo.send('msg.send', frame);
    const again = await demo.next('msg.new', (one) => one.clientMsgId === frame.clientMsgId);
    expect(again.message).toEqual(own.message);
    const history = await demo2.get<Message[]>(`/api/channels/${channelId}/messages`);
    expect(history.filter((message) => message.text === frame.text)).toHaveLength(1);
  });

  it('counts unread messages until they are marked read', async () => {
    const channelId = await idOfChatWith(demo, demo2.id);
    const unread = async () => {
      const path = `/api/channels/batch?ids=${channelId}`;
      return (await demo2.get<{ channels: Row[] }>(path)).channels[0]?.unreadCount;
    };
    // Marks what the test before left unread in this chat, so that one new message counts as 1.
    demo2.send('read.mark', { channelId, lastReadTs: Date.now() });
    demo.send('msg.send', { channelId, text: '在吗', clientMsgId: 'c-2-abcdef' });
    await demo2.next('msg.new', (one) => (one.message as Message).text === '在吗');
    expect(await unread()).toBe(1);
    // One millisecond more puts the mark past a message written in this very millisecond.
    demo2.send('read.mark', { channelId, lastReadTs: Date.now() + 1 });
    // The mark itself is not awaited. This command follows it on the same socket, so once its
    // result is here the mark has been handled and the count can be read.
    demo2.send('session.cmd', { requestId: 'r', action: 'list', agentId: 'agent_che' });
    await demo2.next('session.result');
    expect(await unread()).toBe(0);
  });

  it("tells the member's other devices what is new, and ends them with the password", async () => {
    // An account of its own, because the password change ends other sessions. It starts with
    // `demo1234`, the one password `TestMember.signIn` uses.
    const registration = { account: 'devices', name: '小新', password: 'demo1234' };
    await demo.call('POST', '/api/auth/register', registration);
    const own = await TestMember.signIn(server, 'devices');
    const other = await TestMember.signIn(server, 'devices');
    await own.connect();
    await other.connect();
    const { body } = await own.call('POST', '/api/projects', { name: '新项目' });
    const { projectId } = body.data as { projectId: string };
    expect(await other.next('project.changed')).toMatchObject({ projectId });
    const channelId = await idOfChatWith(own, demo2.id);
    expect(await other.next('channel.upsert')).toMatchObject({ channel: { id: channelId } });

    const { sockets } = server.faults;
    const before = sockets.size;
    const passwords = { oldPassword: 'demo1234', newPassword: 'secret7' };
    await own.call('POST', '/api/auth/change-password', passwords);
    // Exactly one socket goes: that of the other device. The command afterwards proves that the
    // device which changed the password is still connected.
    await vi.waitFor(() => expect(sockets.size).toBe(before - 1));
    own.send('session.cmd', { requestId: 'r', action: 'list', agentId: 'agent_che' });
    await own.next('session.result');
  });

  it('lets an agent think, stream an answer and ask for decisions', async () => {
    const channelId = await idOfChatWith(demo, 'agent_aqi');
    demo.send('msg.send', { channelId, text: '需要决策吗', clientMsgId: 'c-3-abcdef' });
    await demo.next('presence.update', (one) => one.state === 'executing');
    const begun = await demo.next('msg.new', (one) => {
      const { status } = one.message as Message;
      return one.channelId === channelId && status === 'streaming';
    });
    const { id: messageId } = begun.message as Message;
    let text = '';
    for (let done = false, seq = 0; !done; ) {
      const patch = await demo.next('msg.patch', (one) => one.messageId === messageId);
      // Starts from 0 and must rise strictly, so a repeated or late patch fails instead of
      // doubling text.
      expect(patch.seq).toBeGreaterThan(seq);
      seq = patch.seq as number;
      text += patch.text;
      done = patch.done === true;
    }
    const update = await demo.next('decision.update');
    expect(update).toMatchObject({ decision: { messageId, state: 'open' } });
    const history = await demo.get<Message[]>(`/api/channels/${channelId}/messages`);
    // The patches put together must equal the stored text, so a lost one would show here.
    expect(history.at(-1)).toMatchObject({ id: messageId, text, status: 'done' });
  });
});

it('can hold an answer back that tells the world as it was', async () => {
  const letGo = server.faults.hold('GET /api/channels', 1);
  // Not awaited: its answer stays held until `letGo`, and waiting for it here would block the test
  // for good.
  const held = demo.get<{ channels: Row[] }>('/api/channels?view=page');
  // The next one is not held: by its answer the first one has been written, too.
  await demo.get('/api/channels?view=page');
  const channel = server.world.channels.get('ch_product');
  if (!channel) throw new Error('no such conversation');
  post(server.world, channel, server.world.user(demo.id), { text: '刚刚才说的' });
  letGo();
  const { channels } = await held;
  // The list was put together before the message was posted, so letting it go late must not bring
  // the new text in.
  expect(channels.map(({ lastMessage }) => lastMessage?.text)).not.toContain('刚刚才说的');
});
