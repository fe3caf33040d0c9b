/*
 * Starts a real server and checks over sockets that an agent's session is listed for, and can be
 * reset by, one member but not another. The session is put straight into the world, and both
 * accounts then send the same two commands.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type RunningServer, startServer } from '../start_server';
import { TestMember } from '../test_member';

let server: RunningServer;

beforeAll(async () => {
  // Port 0 lets the system choose a free port.
  server = await startServer({ port: 0, pace: 0, life: false });
});
afterAll(() => server.close());

it("shows and obeys only those who belong to an agent's conversations", async () => {
  const channelId = 'ch_usr_demo_agent_aqi';
  server.world.sessions.push({
    agentId: 'agent_aqi',
    channelId,
    state: 'standby',
    lastActiveTs: Date.now(),
    turnCount: 3,
  });
  const seenBy = async (account: string) => {
    const member = await TestMember.signIn(server, account);
    await member.connect();
    const ask = (action: string) => {
      // The action doubles as request id, so each answer is matched to its own question.
      member.send('session.cmd', { requestId: action, action, agentId: 'agent_aqi', channelId });
      return member.next('session.result', (one) => one.requestId === action);
    };
    const { sessions } = await ask('list');
    const chats = (sessions as { channelId: string }[]).map((one) => one.channelId);
    // listed comes from the first answer, while ok and code come from the reset.
    return { listed: chats.includes(channelId), ...(await ask('reset')) };
  };
  expect(await seenBy('demo')).toMatchObject({ listed: true, ok: true });
  expect(await seenBy('demo2')).toMatchObject({ listed: false, ok: false, code: 'FORBIDDEN' });
});
