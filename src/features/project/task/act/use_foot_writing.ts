import { useEffect, useEffectEvent, useState } from 'react';
import { useRead, useValue } from '../../../../core/use_value';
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
 * copied, also when it only waited there.
 */
export function useFootWriting(
  { busy }: ProjectTaskDetailController,
  draft: TaskDraft,
  { kind, question, takesNotes, answeredAt }: FootPurpose,
) {
  const [hasCursor, setCursor] = useState(false);
  const [isPutAway, setPutAway] = useState(false);
  const isTyping = hasCursor && !isPutAway;
  const [keeping, setKept] = useState<KeptWriting>();
  const kept = takesNotes || keeping?.isNews ? keeping : undefined;
  const [last, setLast] = useState({ kind, question, answeredAt, wasBusy: false });
  const isBusy = useValue(busy) !== undefined;
  if (last.kind !== kind || last.question !== question) {
    const text = kept?.text ?? textOf(last.kind);
    // What the member does themselves takes the field along: also an answer that counted though nobody confirmed it.
    const isOwn = isBusy || (answeredAt > last.answeredAt && !draft.note.value.trim());
    setLast({ kind, question, answeredAt, wasBusy: isBusy });
    setKept(isTyping && !isOwn && text ? stillWritten(text) : undefined);
  }
  const hasNote = useRead(draft.note, ({ value }) => value.trim() !== '');
  const hasSummary = useRead(draft.summary, ({ value }) => value.trim() !== '');
  const over = kept ? (isNoteTaken(kept.text) ? undefined : kept.text) : leftOver();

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

  function isNoteTaken(text: FootText): boolean {
    return text === 'note' && takesNotes;
  }

  /** What waits for a use that it will not have. A question goes first. */
  function leftOver(): KeptWriting['text'] | undefined {
    if (last.wasBusy || question !== undefined) return undefined;
    if (hasSummary && kind !== 'summary') return 'summary';
    return hasNote && !takesNotes ? 'note' : undefined;
  }

  function stillWritten(before: FootText): KeptWriting | undefined {
    const text = before === 'answer' ? 'note' : before;
    const wasAnswer = before === 'answer';
    if (text === textOf(kind) && !wasAnswer) return undefined;
    return isNoteTaken(text) || draft[text].value.trim()
      ? { text, isNews: true, wasAnswer }
      : undefined;
  }

  return {
    kept,
    isNote: (kept?.text ?? textOf(kind)) === 'note',
    /** What can only be copied. */
    over,
    endOver: () => {
      setKept(undefined);
      if (over) draft[over].value = '';
    },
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
