import { useCallback, useRef } from 'react';
import { usePageStack } from '../../motion/pages/page_context';
import { useOverlays } from '../../widgets/overlays/kelvo_overlays';
import { useToast } from '../../widgets/overlays/overlay_context';

/**
 * Tells that what the member looked at is gone. What they were typing there leads nowhere any more, but can still be read
 * and copied: `note` it before any of the views changes.
 */
export function useTellGone(title: string) {
  const toast = useToast();
  const overlays = useOverlays();
  const stack = usePageStack();
  const words = useRef('');
  const note = useCallback(() => {
    // While another tab is in front, the cursor is there.
    words.current = stack.muted ? '' : typedWords();
  }, [stack]);
  const tell = () => {
    const { current: text } = words;
    if (!text) {
      void toast.show('alert', title, { failed: true });
      return;
    }
    const copy = () =>
      navigator.clipboard.writeText(text).then(
        () => undefined,
        () => '复制失败',
      );
    void overlays.actionAlert(copy, {
      title,
      body: `你写的还在，可以复制留着。\n\n${text}`,
      confirmLabel: '复制',
      cancelText: '知道了',
    });
  };
  return { note, tell };
}

/** What stands in the field with the cursor. */
function typedWords(): string {
  const { activeElement: field } = document;
  const isField = field instanceof HTMLTextAreaElement || field instanceof HTMLInputElement;
  return isField && !field.readOnly ? field.value.trim() : '';
}
