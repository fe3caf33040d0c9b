/*
 * Checks that a missing device id comes before all else, that a device not marked online counts as
 * offline, and that an empty name falls back to the id.
 */
import { expect, test } from 'vitest';
import { GuideAgentLite } from '../../protocol/guide_agent';
import * as HostBannerRule from './host_banner_rule';

test.each([
  [{}, 'unplaced', ''],
  [{ hostDeviceId: 'd1', hostDeviceName: '' }, 'offline', 'd1'],
  [{ hostDeviceId: 'd1', hostDeviceName: '书房', hostDeviceOnline: true }, undefined, '书房'],
])('what is said of the computer %o', (computer, kind, name) => {
  const agent = GuideAgentLite.of(computer);
  expect(HostBannerRule.kindOf(agent)).toBe(kind);
  expect(HostBannerRule.deviceNameOf(agent)).toBe(name);
});
