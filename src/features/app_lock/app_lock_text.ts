/*
 * Supplies the words of the app lock in Chinese or English, and where it matters by the kind of
 * biometrics. A hook binds the language and the kind into one object, so callers name a text
 * without choosing between variants. Words that differ by kind sit in a table; others are passed
 * in as a pair, or built from a number.
 */
import { useZh } from '../../core/use_zh';
import type { AppLockBiometricKind } from '../../data/app_lock/biometric_gateway';

type Words = readonly [zh: string, en: string];

/**
 * `satisfies` checks that each text has all the kinds and both languages, yet keeps the exact
 * keys. `of` takes its argument type from them, so a misspelt name fails to compile; a plain
 * `Record<string, …>` annotation would let it through.
 */
const byKind = {
  bioRow: {
    face: ['用面容 ID 解锁', 'Unlock with Face ID'],
    touchId: ['用触控 ID 解锁', 'Unlock with Touch ID'],
    android: ['用指纹或人脸解锁', 'Unlock with Fingerprint or Face'],
  },
  keyBio: {
    face: ['使用面容 ID', 'Use Face ID'],
    touchId: ['使用触控 ID', 'Use Touch ID'],
    android: ['使用指纹或人脸', 'Use Fingerprint or Face'],
  },
  noneTitle: {
    face: ['还没有录入面容 ID', 'Face ID Isn’t Set Up'],
    touchId: ['还没有录入指纹', 'Touch ID Isn’t Set Up'],
    android: ['还没有录入指纹或人脸', 'No Fingerprint or Face Set Up'],
  },
  noneBody: {
    face: [
      '在「设置」>「面容 ID 与密码」里录入后再打开。',
      'Set it up in Settings > Face ID & Passcode, then turn this on.',
    ],
    touchId: [
      '在「设置」>「触控 ID 与密码」里录入后再打开。',
      'Set it up in Settings > Touch ID & Passcode, then turn this on.',
    ],
    android: ['在系统设置里录入后再打开。', 'Set one up in Settings, then turn this on.'],
  },
  toastBioLocked: {
    face: [
      '面容 ID 试错太多次，先用手机密码解锁一次手机再试',
      'Face ID is locked. Unlock your iPhone with its passcode, then try again.',
    ],
    touchId: [
      '触控 ID 试错太多次，先用手机密码解锁一次手机再试',
      'Touch ID is locked. Unlock your iPhone with its passcode, then try again.',
    ],
    android: [
      '指纹和人脸已被系统暂停，先解锁一次手机再试',
      'Fingerprint and face unlock are paused. Unlock your phone once, then try again.',
    ],
  },
  bioLockedInfo: {
    face: ['面容 ID 暂时不可用，请输入密码', 'Face ID isn’t available right now. Enter your PIN.'],
    touchId: [
      '触控 ID 暂时不可用，请输入密码',
      'Touch ID isn’t available right now. Enter your PIN.',
    ],
    android: [
      '指纹和人脸暂时不可用，请输入密码',
      'Fingerprint and face unlock aren’t available right now. Enter your PIN.',
    ],
  },
} satisfies Record<string, Record<AppLockBiometricKind, Words>>;

/** The words of the lock, which speaks Chinese or English. */
export class AppLockText {
  readonly #zh: boolean;
  readonly #kind: AppLockBiometricKind;

  constructor(zh: boolean, kind: AppLockBiometricKind) {
    this.#zh = zh;
    this.#kind = kind;
  }

  in(zh: string, en: string): string {
    return this.#zh ? zh : en;
  }

  /** What depends on how the device knows the member. */
  of(text: keyof typeof byKind): string {
    // For example, `of('keyBio')` with kind `touchId` and English picks the second word of the
    // pair, "Use Touch ID".
    const [zh, en] = byKind[text][this.#kind];
    return this.in(zh, en);
  }

  /**
   * The total of 4 is written into both texts, so it has to be changed here if the length of the
   * PIN changes.
   */
  dots(entered: number): string {
    return this.in(`已输入 ${entered} 位，共 4 位`, `${entered} of 4 digits entered`);
  }

  wrongPin(attemptsLeft: number): string {
    // No number is given while more than two attempts are left: 3 yields "Try again", 2 names the
    // two tries, and 1 warns of the sign-out. The numbers are part of the words, so the thresholds
    // and the texts must change together.
    if (attemptsLeft > 2) return this.in('密码不对，再试一次', 'Wrong PIN. Try again.');
    if (attemptsLeft === 2) return this.in('密码不对，还能试 2 次', 'Wrong PIN. 2 tries left.');
    return this.in(
      '密码不对。再错 1 次将退出登录',
      'Wrong PIN. One more wrong try will log you out.',
    );
  }

  /** For the question before a forgotten PIN signs the member out. */
  get forgot() {
    // The keys are those the overlay's danger question takes, so the object is passed on whole.
    return {
      title: this.in('忘记解锁密码？', 'Forgot Your PIN?'),
      message: this.in(
        '只能退出登录，再用账号密码登录。应用锁会关闭。',
        'You’ll need to log out and log back in with your account password. App Lock will be turned off.',
      ),
      confirmLabel: this.in('退出登录', 'Log Out'),
      cancelText: this.in('取消', 'Cancel'),
    };
  }
}

/**
 * Each render makes a new object, so an effect that depended on it would run every time.
 */
export function useAppLockText(kind: AppLockBiometricKind): AppLockText {
  return new AppLockText(useZh(), kind);
}
