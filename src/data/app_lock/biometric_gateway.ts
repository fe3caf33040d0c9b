import * as BrandName from '../../core/brand_name';
import type { BiometricAnswer, Biometrics } from '../../platform/biometrics';

/** Whether a finger or a face can unlock. `noPermission`: the device does not let the app ask. */
export type AppLockBiometric =
  'available' | 'notEnrolled' | 'noPermission' | 'lockedOut' | 'unsupported';

/** How the biometric controls are worded. `android`: a finger or a face, whichever the device takes. */
export type AppLockBiometricKind = 'face' | 'touchId' | 'android';

export interface AppLockBiometricResult {
  readonly ok: boolean;
  /** What the check has shown about the device, if anything. */
  readonly biometric?: AppLockBiometric;
}

const learned: Readonly<Partial<Record<BiometricAnswer, AppLockBiometric>>> = {
  notEnrolled: 'notEnrolled',
  noHardware: 'noPermission',
  lockedOut: 'lockedOut',
  missing: 'unsupported',
};

/** What the lock asks of the device's check of a finger or a face. */
export class AppLockBiometricGateway {
  readonly #biometrics: Biometrics;
  readonly #locales: () => readonly string[];

  constructor(biometrics: Biometrics, locales: () => readonly string[]) {
    this.#biometrics = biometrics;
    this.#locales = locales;
  }

  async status(): Promise<AppLockBiometric> {
    if (!(await this.#biometrics.canCheck())) return 'unsupported';
    if (await this.#biometrics.isEnrolled()) return 'available';
    // With nothing to check, the device only says why.
    const { biometric } = await this.authenticate();
    return biometric ?? 'notEnrolled';
  }

  /** `anew` when the member is about to rely on it from now on. */
  async authenticate({ anew = false } = {}): Promise<AppLockBiometricResult> {
    const zh = BrandName.isZh(this.#locales());
    const answer = await this.#biometrics.authenticate({
      title: zh ? '解锁启屿' : 'Unlock Quenlo',
      hint: zh ? '验证你的身份' : 'Confirm it’s you',
      cancel: zh ? '使用解锁密码' : 'Use PIN',
      anew,
    });
    return { ok: answer === 'confirmed', biometric: learned[answer] };
  }

  /** The device does not tell a finger from a face. */
  async kind(): Promise<AppLockBiometricKind> {
    return 'android';
  }
}
