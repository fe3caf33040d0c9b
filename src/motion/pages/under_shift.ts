import { createContext, useContext } from 'react';
import { type ValueListenable, ValueNotifier } from '../../core/notifier';
import { useValue } from '../../core/use_value';
import type { MotionDriver } from '../motion_driver';

/** How far a page gives way to the one that slides over it, as a part of its width. */
export const underShift = 0.3;

/** A notifier, so that only those render who need to know. */
export const UnderShiftContext = createContext<ValueListenable<MotionDriver | undefined>>(
  new ValueNotifier(undefined),
);

/**
 * The driver of the page that is sliding over the one around the view, if any. The page is shifted to the
 * left by `underShift` × the driver's value × its width; a view that must stay where it is on screen moves
 * the other way.
 */
export function useUnderShift(): MotionDriver | undefined {
  return useValue(useContext(UnderShiftContext));
}
