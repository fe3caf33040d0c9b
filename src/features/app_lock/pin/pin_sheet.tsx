/*
 * Puts the PIN panel on a sheet and turns what comes of it into the promise that `showPinSheet`
 * returns. What the member fills in goes to a `PinFlow`, whose state gives the step, the way back
 * and the problem that the panel shows next, and whose callback pops the page. A finger or a face
 * pops it too, with an empty object. A caller therefore tells three outcomes apart: undefined, an
 * object without `pin`, and an object with it.
 */
import { useEffect, useEffectEvent, useLayoutEffect } from 'react';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useValue } from '../../../core/use_value';
import { appLock } from '../../../data/app_lock/app_lock_providers';
import * as PlatformProviders from '../../../data/platform_providers';
import type { PageEntry } from '../../../motion/pages/page_stack';
import { Pressable } from '../../../motion/pressable';
import { type KelvoOverlays, useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import { type AppLockText, useAppLockText } from '../app_lock_text';
import { warnOf } from '../warn_of';
import { type AppLockPinFlow, PinFlow, type PinFlowState } from './pin_flow';
import { AppLockPinPanel } from './pin_panel';
import styles from './pin_sheet.module.css';

/** How long the sheet stands before the device asks for a finger or a face by itself. */
const promptDelay = 400;

/** What came of it: a new PIN of the member's choice, or whether it is the member. */
export interface PinSheetResult {
  /** Absent when a finger or a face has shown it. */
  readonly pin?: string;
}

/** Lets the member create, change or prove the PIN. Undefined when nothing came of it. */
export function showPinSheet(
  overlays: KelvoOverlays,
  flow: AppLockPinFlow,
): Promise<PinSheetResult | undefined> {
  return overlays.showSheet<PinSheetResult>((page) => <PinSheetBody page={page} kind={flow} />);
}

function PinSheetBody({ page, kind }: { page: PageEntry<PinSheetResult>; kind: AppLockPinFlow }) {
  const lock = useProvider(appLock);
  const { biometric, biometricKind, biometricOn } = useValue(lock);
  const prompting = useValue(lock.prompting);
  const text = useAppLockText(biometricKind);
  const overlays = useOverlays();
  const { pad, height, top, bottom } = useOverlayFrame();
  // The callback may come without a PIN. The page then closes with undefined, because an object,
  // even an empty one, reads as a success.
  const flow = useOwned(
    () => new PinFlow(kind, lock, (pin) => page.pop(pin === undefined ? undefined : { pin })),
  );
  const { step, back, problem } = useValue(flow.state);

  const orientation = useProvider(PlatformProviders.orientation);
  // The arrow hands the result of `holdPortrait` to React as the cleanup. Braces without a
  // `return` would drop it, and the hold would outlast the sheet.
  useLayoutEffect(() => orientation.holdPortrait(), [orientation]);

  // Creating and changing need typed digits, so a finger or a face can stand for the PIN only when
  // it is proved. The same flag rules the automatic prompt and the panel's button.
  const takesBiometric = kind === 'verify' && biometricOn && biometric === 'available';
  const askBiometric = async () => {
    // When this gives false the sheet stays open, and the PIN can still be typed.
    if (await lock.authenticateBiometric()) page.pop({});
  };
  // An effect event reads the values of the latest render, so biometrics that become available
  // during the delay are still asked for, although the effect below has no dependencies.
  const promptAtFirst = useEffectEvent(() => {
    if (takesBiometric) askBiometric().catch(warnOf);
  });
  useEffect(() => {
    // Cleared on unmount, so a sheet that is closed within the delay does not prompt afterwards.
    const timer = setTimeout(() => promptAtFirst(), promptDelay);
    return () => clearTimeout(timer);
  }, []);

  const forgot = async () => {
    if (!(await overlays.confirmDanger(text.forgot))) return;
    // The sheet closes first, so its caller gets undefined even if `forgotPin` fails.
    page.pop();
    await lock.forgotPin();
  };
  // On a phone with height 852 and top 59 the body is 852 - 59 - 53 = 740 high. A bottom of 34
  // leaves an inset of 10, and one of 20 leaves 0. Forgetting is offered at step 0 unless a PIN is
  // being created, which is where the current PIN is asked for.
  return (
    <div className={styles.body} style={{ height: pad ? 605 : height - top - 53 }}>
      <Pressable
        kind="text"
        className={styles.cancel}
        data-testid="pin-sheet-cancel"
        onClick={() => page.maybePop()}
      >
        {text.in('取消', 'Cancel')}
      </Pressable>
      <div className={styles.panel}>
        <AppLockPinPanel
          text={text}
          title={titleOf(kind, step, text)}
          onFilled={flow.fill}
          message={problem && { text: wordsOf(problem, text) }}
          step={step}
          stepBack={back}
          biometric={
            takesBiometric
              ? {
                  kind: biometricKind,
                  prompting,
                  onPress: () => void askBiometric().catch(warnOf),
                }
              : undefined
          }
          onForgot={kind !== 'create' && step === 0 ? () => void forgot().catch(warnOf) : undefined}
          topInset={12}
          bottomInset={pad ? 0 : Math.max(0, bottom - 24)}
        />
      </div>
    </div>
  );
}

function titleOf(kind: AppLockPinFlow, step: number, text: AppLockText): string {
  if (kind === 'verify') return text.in('输入解锁密码', 'Enter PIN');
  const create = text.in('设置解锁密码', 'Create a PIN');
  const again = text.in('再输一次', 'Enter It Again');
  // The same step means different things: step 1 repeats the PIN in a creation but asks for the
  // new one in a change.
  const titles =
    kind === 'create'
      ? [create, again]
      : [
          text.in('输入当前密码', 'Enter Current PIN'),
          text.in('输入新密码', 'Enter New PIN'),
          again,
        ];
  return titles[step] ?? again;
}

function wordsOf(problem: NonNullable<PinFlowState['problem']>, text: AppLockText): string {
  // Past this check `problem` is the object that carries `attemptsLeft`.
  if (problem !== 'mismatch') return text.wrongPin(problem.attemptsLeft);
  return text.in('两次输入不一样，请重新设置', 'The PINs didn’t match. Create it again.');
}
