import type { AppLockBiometric, AppLockBiometricKind } from './biometric_gateway';

export interface AppLockState {
  /** The member has set a PIN. */
  readonly enabled: boolean;
  /** Only the lock page may be seen. */
  readonly locked: boolean;
  /** The lock is signing the member out, here or in another tab. */
  readonly signingOut: boolean;
  /** The lock is on and the app is not in front. */
  readonly covered: boolean;
  /** The app's content is in view. */
  readonly present: boolean;
  readonly biometricOn: boolean;
  readonly biometric: AppLockBiometric;
  readonly biometricKind: AppLockBiometricKind;
  /** Wrong PINs until the member is signed out. */
  readonly attemptsLeft: number;
  /** Grows each time the lock page comes up, or back into view; each allows one prompt by itself. */
  readonly appearance: number;
}

export type AppLockVerify = 'ok' | 'wrong' | 'exhausted';

export const mostFailures = 5;

export function attemptsAfter(failures: number): number {
  return Math.min(mostFailures, Math.max(0, mostFailures - failures));
}
