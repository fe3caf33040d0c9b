import { afterAll, beforeAll, expect, it } from 'vitest';
import { type RunningServer, startServer } from '../start_server';
import { TestMember } from '../test_member';

let server: RunningServer;
let demo: TestMember;

beforeAll(async () => {
  server = await startServer({ port: 0, pace: 0, life: false });
  demo = await TestMember.signIn(server, 'demo');
});
afterAll(() => server.close());

/** As much of a zip file as the server looks at: its first entry. */
function zipOf(folder: string): string {
  const name = Buffer.from(`${folder}/SKILL.md`);
  const head = Buffer.alloc(30);
  head.writeUInt32LE(0x04034b50, 0);
  head.writeUInt16LE(name.length, 26);
  return Buffer.concat([head, name, Buffer.alloc(8)]).toString('base64');
}

it('installs a skill once at each level, again only after it was uninstalled', async () => {
  const install = async (place: object) => {
    const body = { zipBase64: zipOf('quotes'), ...place };
    return (await demo.call('POST', '/api/skills/install', body)).status;
  };
  const shared = { level: 'machine' };
  const own = { level: 'agent', agentId: 'agent_xiaoman' };
  expect([await install(shared), await install(own), await install(shared)]).toEqual([
    200, 200, 409,
  ]);
  await demo.call('POST', '/api/skills/uninstall', { dirName: 'quotes', ...shared });
  expect(await install(shared)).toBe(200);
  expect(server.world.skills.filter(({ dirName }) => dirName === 'quotes')).toHaveLength(2);
});

it('uninstalls what is built in, too', async () => {
  const skill = { dirName: 'web-research', level: 'builtin' };
  expect((await demo.call('POST', '/api/skills/uninstall', skill)).status).toBe(200);
});
