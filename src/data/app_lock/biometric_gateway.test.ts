/*
 * Runs the gateway against a fake device whose replies are fixed per test. The fake records the
 * prompts it receives, so a test can check both the result and whether the member was asked at
 * all.
 */
import { expect, test } from 'vitest';
import type { BiometricAnswer, BiometricPrompt } from '../../platform/biometrics';
import { AppLockBiometricGateway } from './biometric_gateway';

function gatewayOf(
  answer: BiometricAnswer,
  { can = true, enrolled = false, locales = ['zh'] } = {},
) {
  const prompts: BiometricPrompt[] = [];
  const device = {
    canCheck: async () => can,
    isEnrolled: async () => enrolled,
    authenticate: async (prompt: BiometricPrompt) => {
      prompts.push(prompt);
      return answer;
    },
  };
  return { gateway: new AppLockBiometricGateway(device, () => locales), prompts };
}

test.each([
  ['confirmed', true, undefined],
  ['refused', false, undefined],
  ['notEnrolled', false, 'notEnrolled'],
  ['noHardware', false, 'noPermission'],
  ['lockedOut', false, 'lockedOut'],
  ['missing', false, 'unsupported'],
] as const)('the device says "%s"', async (answer, ok, biometric) => {
  // `toEqual` takes an undefined property for a missing one, so the first two rows only demand
  // that nothing was learned about the device.
  expect(await gatewayOf(answer).gateway.authenticate()).toEqual({ ok, biometric });
});

test('the status is told without a prompt, unless nothing is set up', async () => {
  expect(await gatewayOf('refused', { can: false }).gateway.status()).toBe('unsupported');
  const ready = gatewayOf('refused', { enrolled: true });
  expect(await ready.gateway.status()).toBe('available');
  expect(ready.prompts).toEqual([]);
  // Here the device can check but nobody is enrolled, so `status` has to prompt: `noHardware`
  // becomes `noPermission`, while `refused` teaches nothing and falls back to `notEnrolled`.
  expect(await gatewayOf('noHardware').gateway.status()).toBe('noPermission');
  expect(await gatewayOf('refused').gateway.status()).toBe('notEnrolled');
});

test('the prompt speaks the language that the device names first', async () => {
  const { gateway, prompts } = gatewayOf('confirmed', { locales: ['en-US', 'zh-CN'] });
  await gateway.authenticate();
  expect(prompts[0]).toMatchObject({ title: 'Unlock Quenlo', cancel: 'Use PIN' });
});
