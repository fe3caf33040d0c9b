import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { afterFrame } from '../../core/after_frame';
import { isOutOfReach } from './out_of_reach';
import { circleTabs } from './tab_circle';

/**
 * Keeps the focus on the page in front: one that comes up takes it, and has it back where it was when the
 * pages over it are gone. At first that is the element marked `data-autofocus`, if any. Focus outside of the
 * stack is left alone. A layer that `leavesFocus` takes none, not even by a tap. In a panel the Tab key goes round; what
 * a layer that `isShut`, under a panel or on its way out, gets all the same goes to the one in front.
 */
export function useLayerFocus(
  layerRef: RefObject<HTMLElement | null>,
  {
    active,
    isShut,
    isPanel,
    leavesFocus = false,
  }: { active: boolean; isShut: boolean; isPanel: boolean; leavesFocus?: boolean },
): void {
  const last = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    const layer = layerRef.current;
    const onFocus = ({ target, relatedTarget: from }: FocusEvent) => {
      if (!isShut) last.current = target as HTMLElement;
      else if (from instanceof HTMLElement && !isOutOfReach(from)) from.focus();
      else inFrontOf(layer)?.focus({ preventScroll: true });
    };
    layer?.addEventListener('focusin', onFocus);
    // A screen reader goes on reading a layer that is hidden while it has the focus.
    if (isShut && layer?.contains(document.activeElement)) {
      (document.activeElement as HTMLElement).blur();
    }
    return () => layer?.removeEventListener('focusin', onFocus);
  }, [layerRef, isShut]);
  useEffect(() => {
    const layer = layerRef.current;
    if (!layer || !leavesFocus) return;
    const onMouseDown = (event: Event) => event.preventDefault();
    layer.addEventListener('mousedown', onMouseDown);
    return () => layer.removeEventListener('mousedown', onMouseDown);
  }, [layerRef, leavesFocus]);
  useEffect(() => {
    const layer = layerRef.current;
    if (layer && active && isPanel && !leavesFocus) return circleTabs(layer);
  }, [layerRef, active, isPanel, leavesFocus]);
  useLayoutEffect(() => {
    const layer = layerRef.current;
    if (!active || leavesFocus || !layer) return;
    const takeFocus = () => {
      const { activeElement: focused, body } = document;
      if (layer.contains(focused)) {
        // A field that took the focus as it was mounted.
        last.current = focused as HTMLElement;
        return;
      }
      if (focused && focused !== body && !layer.parentElement?.contains(focused)) return;
      const first = layer.querySelector<HTMLElement>('[data-autofocus]') ?? layer;
      const target = last.current?.isConnected ? last.current : first;
      target.focus({ preventScroll: true });
    };
    // Taking it has the browser lay the new page out at once. Only a field cannot wait: the keyboard comes with the tap.
    if (last.current || layer.querySelector('[data-autofocus]')) return takeFocus();
    return afterFrame(takeFocus);
  }, [layerRef, active, leavesFocus]);
}

function inFrontOf(layer: HTMLElement | null): HTMLElement | null | undefined {
  return layer?.parentElement?.querySelector<HTMLElement>(':scope > :not([data-behind])');
}
