/*
 * Asks for the PIN or a biometric unlock, and passes both on to the lock, which decides. The page
 * first arrives, with the mark flying in from the place it has on the cover; when that time is
 * over the biometric prompt is started. Each verdict on a PIN is turned into accept or reject for
 * the panel, and a wrong one also sets the message.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useProvider } from '../../core/use_provider';
import { useValue } from '../../core/use_value';
import type { AppLock } from '../../data/app_lock/app_lock';
import { appLock } from '../../data/app_lock/app_lock_providers';
import type { AppLockVerify } from '../../data/app_lock/app_lock_state';
import { useBusyGrace } from '../../motion/busy_grace';
import { cubic } from '../../motion/curves';
import { useMotionReduce } from '../../motion/motion_scope';
import * as MotionTokens from '../../motion/motion_tokens';
import { KelvoMark } from '../../widgets/brand/kelvo_mark';
import { useOverlays } from '../../widgets/overlays/kelvo_overlays';
import { useOverlayFrame } from '../../widgets/overlays/overlay_frame';
import styles from './app_lock_layers.module.css';
import { useAppLockText } from './app_lock_text';
import { AppLockPinPanel } from './pin/pin_panel';
import { warnOf } from './warn_of';

export const coverMarkSize = 120;
/** How long the page shows the last wrong PIN before the member is signed out. */
const exitDelay = 240;
const easeInOutQuart = cubic(0.77, 0, 0.175, 1);

/** Asks for the PIN, and shows nothing else of the app. */
export function AppLockPage() {
  const lock = useProvider(appLock);
  const { biometric, biometricKind, biometricOn, signingOut } = useValue(lock);
  const prompting = useValue(lock.prompting);
  const text = useAppLockText(biometricKind);
  const { pad, top, bottom } = useOverlayFrame();
  const overlays = useOverlays();
  const arriving = useArrival(lock);
  // Kept as it was then: the sign-out that follows the last one gives all attempts back.
  const [wrongWith, setWrongWith] = useState<number>();

  const judge = async (pin: string) => {
    // Settles with whichever comes first, the verdict callback or the end of `verifyPin`; later
    // calls to `resolve` or `reject` do nothing. The panel can thus show a wrong PIN while the
    // lock still waits out `exitDelay`.
    const verdict = await new Promise<AppLockVerify>((resolve, reject) => {
      lock.verifyPin(pin, { exitDelay, onVerdict: resolve }).then(resolve, reject);
    });
    if (verdict === 'ok') return 'accept';
    setWrongWith(lock.value.attemptsLeft);
    return 'reject';
  };
  const forgot = async () => {
    if (await overlays.confirmDanger(text.forgot)) await lock.forgotPin();
  };
  const isLongSignOut = useBusyGrace(signingOut);
  // The order is the priority: a sign-out that takes long, then a wrong PIN, then paused
  // biometrics. `wrongWith` is compared with undefined because 0 attempts is a valid number and
  // would count as false.
  const message = () => {
    if (isLongSignOut) return { text: text.in('正在退出登录…', 'Logging out…'), isInfo: true };
    if (wrongWith !== undefined) return { text: text.wrongPin(wrongWith) };
    const paused = biometricOn && biometric === 'lockedOut';
    return paused ? { text: text.of('bioLockedInfo'), isInfo: true } : undefined;
  };
  return (
    <main className={styles.page} data-testid="app-lock-page">
      <AppLockPinPanel
        text={text}
        title={text.in('输入解锁密码', 'Enter PIN')}
        onFilled={judge}
        message={message()}
        closed={signingOut}
        mark={(size) => <FlyingMark size={size} flies={arriving} />}
        arriving={arriving}
        biometric={
          biometricOn && biometric === 'available'
            ? {
                kind: biometricKind,
                prompting,
                onPress: () => void lock.authenticateBiometric().catch(warnOf),
              }
            : undefined
        }
        onForgot={() => void forgot().catch(warnOf)}
        centered={pad}
        topInset={top + 12}
        bottomInset={bottom + (pad ? 12 : 8)}
      />
    </main>
  );
}

/** True until the page has come in. Only then may the device ask for a finger or a face. */
function useArrival(lock: AppLock): boolean {
  const [arriving, setArriving] = useState(true);
  const reduce = useMotionReduce();
  const { locked, appearance } = useValue(lock);
  // If the motion setting changes during the arrival, the timer starts again with the other
  // duration. Once `arriving` is false it stays so until the page is mounted anew.
  useEffect(() => {
    if (!arriving) return;
    const timer = setTimeout(
      () => setArriving(false),
      reduce ? MotionTokens.quick : MotionTokens.page,
    );
    return () => clearTimeout(timer);
  }, [arriving, reduce]);
  // Runs when the arrival ends, and again when the lock shuts anew or `appearance` changes.
  // Without the check of `locked`, a page that is fading out after an unlock could prompt once
  // more.
  useEffect(() => {
    if (!arriving && locked) lock.promptFor(appearance).catch(warnOf);
  }, [lock, arriving, locked, appearance]);
  return arriving;
}

/** The brand mark, which comes from where the cover has it: in the middle of the screen. */
function FlyingMark({ size, flies }: { size: number; flies: boolean }) {
  const place = useRef<HTMLDivElement>(null);
  const reduce = useMotionReduce();
  // Fixed at the first render: `flies` turns false when the arrival ends, and an effect that
  // followed it would cancel the flight.
  const [startsFar] = useState(flies && !reduce);
  // A layout effect, so the mark is never painted at its final place before the flight begins.
  useLayoutEffect(() => {
    const mark = place.current;
    const page = mark?.closest('main');
    if (!startsFar || !mark || !page) return;
    const to = mark.getBoundingClientRect();
    const { left, top, width, height } = page.getBoundingClientRect();
    // The offset runs from the mark's centre to the page's. For a page of 400 by 800 at the origin
    // and a mark of 60 at left 170, top 100, the centres are (200, 400) and (200, 130), so x is 0,
    // y is 270 and the scale 120 / 60 = 2. The empty last keyframe lets the mark end in its own
    // place and size.
    const x = left + width / 2 - (to.left + to.width / 2);
    const y = top + height / 2 - (to.top + to.height / 2);
    const flight = mark.animate(
      [{ transform: `translate(${x}px, ${y}px) scale(${coverMarkSize / to.width})` }, {}],
      { duration: MotionTokens.page, easing: easeInOutQuart.css },
    );
    return () => flight.cancel();
  }, [startsFar]);
  return (
    <div ref={place}>
      <KelvoMark size={size} />
    </div>
  );
}
