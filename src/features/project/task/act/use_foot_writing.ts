import { useEffect, useEffectEvent, useState } from 'react';
import { useValue } from '../../../../core/use_value';
import { useOverlayFrame } from '../../../../widgets/overlays/overlay_frame';
import type { ProjectTaskDetailController } from '../project_task_detail_controller';
import type { TaskDraft } from './task_draft';
import type { FootPurpose } from './use_foot_purpose';

type FootText = 'answer' | 'note' | 'summary';

/** What the member goes on writing though the foot would be for something else. */
interface KeptWriting {
  readonly text: Exclude<FootText, 'answer'>;
  /** It stayed when something came; otherwise the member has chosen it. */
  readonly isNews: boolean;
  /** It was to be an answer. */
  readonly wasAnswer: boolean;
}

export type FootWriting = ReturnType<typeof useFootWriting>;

/**
 * What the member writes in the foot. Whatever the task comes to meanwhile, the field with the cursor in it stays, until
 * the keyboard is put away, and an answer that is too late goes on as a note. What can't be sent any more can at least be
 * copied.
 */
export function useFootWriting(
  { busy }: ProjectTaskDetailController,
  draft: TaskDraft,
  { kind, question, takesNotes }: FootPurpose,
) {
  const [hasCursor, setCursor] = useState(false);
  const [isPutAway, setPutAway] = useState(false);
  const isTyping = hasCursor && !isPutAway;
  const [keeping, setKept] = useState<KeptWriting>();
  const kept = takesNotes || keeping?.isNews ? keeping : undefined;
  const [last, setLast] = useState({ kind, question });
  // What the member does themselves takes the field along.
  const isOwn = useValue(busy) !== undefined;
  if (last.kind !== kind || last.question !== question) {
    const text = kept?.text ?? textOf(last.kind);
    setLast({ kind, question });
    setKept(isTyping && !isOwn && text ? stillWritten(text) : undefined);
  }

  const endIfLeft = () => {
    const isLeft = kept && (kept.text === textOf(kind) || !draft[kept.text].value.trim());
    if (kept?.isNews && isLeft) setKept(undefined);
  };
  const hasKeyboard = useOverlayFrame().keyboard > 0;
  const onKeyboard = useEffectEvent(() => {
    // When the member looks into another app, it goes and comes by itself.
    if (!hasCursor || !document.hasFocus()) return;
    setPutAway(!hasKeyboard);
    if (!hasKeyboard) endIfLeft();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is about the change
  useEffect(() => onKeyboard(), [hasKeyboard]);

  function stillWritten(before: FootText): KeptWriting | undefined {
    const text = before === 'answer' ? 'note' : before;
    const wasAnswer = before === 'answer';
    if (text === textOf(kind) && !wasAnswer) return undefined;
    const canGoOn = text === 'note' && takesNotes;
    return canGoOn || draft[text].value.trim() ? { text, isNews: true, wasAnswer } : undefined;
  }

  return {
    kept,
    isNote: (kept?.text ?? textOf(kind)) === 'note',
    /** It can only be copied. */
    isOver: kept !== undefined && !(kept.text === 'note' && takesNotes),
    /** The member adds a note while their answer is waited for. */
    beginNote: () => setKept({ text: 'note', isNews: false, wasAnswer: false }),
    end: () => setKept(undefined),
    enter: () => {
      setCursor(true);
      setPutAway(false);
    },
    leave: () => {
      setCursor(false);
      endIfLeft();
    },
  };
}

function textOf(kind: FootPurpose['kind']): FootText | undefined {
  if (kind === 'reply') return 'answer';
  return kind === 'note' || kind === 'summary' ? kind : undefined;
}
