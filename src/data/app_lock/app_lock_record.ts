import { asBool, asMap, asText } from '../../core/wire_json';

/** Why the lock signs a member out. */
export type AppLockSignOut = 'tooManyAttempts' | 'forgotPin';

/** The lock as it lies on the device. Its PIN can be checked with it, but not read from it. */
export interface AppLockRecord {
  readonly memberId: string;
  readonly salt: string;
  readonly hash: string;
  /** Whether a finger or a face unlocks, too. */
  readonly biometric: boolean;
  /** Wrong PINs in a row. */
  readonly failures: number;
  /** A sign-out for this reason has begun, and must be ended. */
  readonly clearing?: string;
}

/** Strict, unlike what reads the server's answers: a record that is not whole must not open the app. */
export function recordFromJson(json: unknown): AppLockRecord | undefined {
  const map = asMap(json);
  const memberId = asText(map?.memberId);
  const salt = asText(map?.salt);
  const hash = asText(map?.hash);
  const biometric = asBool(map?.biometric);
  const failures = map?.failures;
  if (!memberId || salt === undefined || hash === undefined) return undefined;
  if (biometric === undefined || !isInteger(failures)) return undefined;
  return { memberId, salt, hash, biometric, failures, clearing: asText(map?.clearing) };
}

function isInteger(value: unknown): value is number {
  return Number.isInteger(value);
}
