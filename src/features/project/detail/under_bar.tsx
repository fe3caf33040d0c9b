import { createContext, type ReactNode, useContext } from 'react';
import { createPortal } from 'react-dom';
import { deafToTurns } from '../../../motion/endless_turns';

/** The place right under the bar with the tabs, wherever that is at the moment. */
export const UnderBarContext = createContext<HTMLElement | null>(null);

/** Floats a pane's own tools under the bar with the tabs, over the content. Taps beside them reach what is below. */
export function UnderBar({ children }: { children: ReactNode }) {
  const place = useContext(UnderBarContext);
  return place && createPortal(children, deafToTurns(place));
}
