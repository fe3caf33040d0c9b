/*
 * Installs a skill package of the largest size allowed and checks that its bytes survive the way
 * through base64 and JSON.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { json, standInServer } from '../testing/stand_in_server';
import { skillApi } from './skill_api';

afterEach(() => vi.unstubAllGlobals());

test('a skill package of 5 MiB arrives byte for byte', async () => {
  // The array keeps each number modulo 256, and steps of 7 run through all 256 byte values.
  const bytes = new Uint8Array(5_242_880).map((_, index) => index * 7);
  const { verbs, sent } = standInServer(() => json({ installed: { dirName: 'd' } }));
  const zip = new Blob([bytes]);
  const installed = await skillApi(verbs).installSkill({ level: 'machine', agentId: '', zip });

  const body = sent[0]?.body as Record<string, string>;
  // The empty agentId became undefined, which JSON leaves out.
  expect(Object.keys(body)).toEqual(['level', 'zipBase64']);
  const arrived = Uint8Array.from(atob(body.zipBase64 ?? ''), (unit) => unit.charCodeAt(0));
  expect(arrived.length).toBe(bytes.length);
  expect(arrived.every((byte, index) => byte === bytes[index])).toBe(true);
  expect(installed).toMatchObject({ name: 'd' });
});
