/*
 * Lays out the keys of the PIN keypad and listens to a real keyboard as well. Both ways end in the
 * same press and delete of the entry, which itself decides whether a digit still counts, so the
 * digit keys need no state of their own. The entry's state is read here only to hide the delete
 * key when there is nothing to delete or the digits are being judged or shown as wrong.
 */
import { type RefObject, useEffect, useRef } from 'react';
import { useValue } from '../../../core/use_value';
import type { AppLockBiometricKind } from '../../../data/app_lock/biometric_gateway';
import { isOutOfReach } from '../../../motion/pages/out_of_reach';
import { KelvoLineIcon, type KelvoLineIconKind } from '../../../widgets/icons/line_icon';
import type { AppLockText } from '../app_lock_text';
import type { PinEntry } from './pin_entry';
import { PinKey } from './pin_key';
import styles from './pin_keypad.module.css';

export interface BiometricKey {
  readonly kind: AppLockBiometricKind;
  /** The device's own prompt is up. */
  readonly prompting: boolean;
  /**
   * Called on each press, also while prompting is true: that flag only colours the key.
   */
  readonly onPress: () => void;
}

const icons: Record<AppLockBiometricKind, KelvoLineIconKind> = {
  face: 'faceId',
  touchId: 'touchId',
  android: 'biometric',
};

export function PinKeypad({
  entry,
  text,
  biometric,
}: {
  entry: PinEntry;
  text: AppLockText;
  biometric: BiometricKey | undefined;
}) {
  const { entered, phase } = useValue(entry.state);
  const keypad = useRef<HTMLDivElement>(null);
  useTypedDigits(keypad, entry);
  // Builds the keys 1 to 9 as well as the 0, which is placed by hand between the biometric and the
  // delete key. Without a biometric key an empty span takes its place, so that 0 remains the
  // eleventh child.
  const digit = (name: string) => (
    <PinKey
      key={name}
      label={name}
      data-testid={`pin-key-${name}`}
      onPress={() => entry.press(name)}
    >
      {name}
    </PinKey>
  );
  return (
    <div ref={keypad} className={styles.keypad} data-testid="pin-keypad">
      {['1', '2', '3', '4', '5', '6', '7', '8', '9'].map(digit)}
      {biometric ? (
        <PinKey
          plain
          label={text.of('keyBio')}
          data-testid="pin-key-bio"
          style={{ color: biometric.prompting ? 'var(--accent)' : undefined }}
          onPress={biometric.onPress}
        >
          <KelvoLineIcon kind={icons[biometric.kind]} size={32} strokeWidth={1.6} />
        </PinKey>
      ) : (
        <span />
      )}
      {digit('0')}
      <PinKey
        plain
        label={text.in('删除', 'Delete')}
        data-testid="pin-key-del"
        hidden={phase !== 'open' || entered === ''}
        onPress={() => entry.delete()}
      >
        <KelvoLineIcon kind="deleteLeft" size={28} strokeWidth={1.7} />
      </PinKey>
    </div>
  );
}

/** With a real keyboard, the digits are typed, wherever the focus is. */
function useTypedDigits(keypad: RefObject<HTMLElement | null>, entry: PinEntry): void {
  useEffect(() => {
    const onKeyDown = ({ key, repeat }: KeyboardEvent) => {
      // A key held down fires again and again; without the check on repeat, holding 1 would fill
      // all four places. The keypad's element is looked up at each event, as it may not be the one
      // of the first render.
      if (repeat || isOutOfReach(keypad.current)) return;
      // The pattern demands exactly one digit, so names such as "F1" do not match.
      if (/^\d$/.test(key)) entry.press(key);
      else if (key === 'Backspace') entry.delete();
    };
    document.addEventListener('keydown', onKeyDown);
    // Removing needs the very function that was added; a listener left behind would enter each
    // digit twice once another is added for the same entry.
    return () => document.removeEventListener('keydown', onKeyDown);
  }, [keypad, entry]);
}
