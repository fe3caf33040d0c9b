/*
 * Puts the assignee list into a sheet or popover and makes its end a promise. The hook's function
 * takes the anchor's place and shows the panel; the close button and the list's pick both go
 * through `onEnd` to `page.pop`, which carries the choice back to the caller.
 */
import type { CSSProperties } from 'react';
import { KelvoGlassButton } from '../../../widgets/glass/glass_button';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import { AssigneeList, type AssigneeQuestion, type ProjectAssigneeChoice } from './assignee_list';
import styles from './assignee_picker.module.css';

/**
 * Asks whom a task is given to, on tablets beside the control that was tapped; undefined when everything stays as it is.
 *
 *     const pickAssignee = useProjectAssigneePicker();
 *     const choice = await pickAssignee(button, { projectId, currentId, title: '负责人', offersNobody: true });
 *     if (choice) await reassign(choice.member?.memberId ?? '');
 */
export function useProjectAssigneePicker() {
  const overlays = useOverlays();
  const { pad } = useOverlayFrame();
  // The anchor is measured at the call, so it has to be laid out then; a later shift of the page
  // is not taken into account.
  return (
    anchor: Element,
    { title, ...question }: AssigneeQuestion & { readonly title: string },
  ): Promise<ProjectAssigneeChoice | undefined> =>
    overlays.showSheet<ProjectAssigneeChoice>(
      (page, isPopover) => (
        <AssigneePanel
          title={title}
          question={question}
          isPopover={isPopover}
          onEnd={(choice) => page.pop(choice)}
        />
      ),
      { preferPopover: pad, anchor: anchor.getBoundingClientRect() },
    );
}

function AssigneePanel({
  title,
  question,
  isPopover,
  onEnd,
}: {
  title: string;
  question: AssigneeQuestion;
  isPopover: boolean;
  /**
   * The close button calls it without a choice, just as the list does for an unchanged pick, so
   * the caller sees no difference.
   */
  onEnd: (choice?: ProjectAssigneeChoice) => void;
}) {
  const { height, top, bottom, keyboard } = useOverlayFrame();
  // With height 800, top 24, bottom 20 and no keyboard, a popover gets min(560, 756) = 560 and a
  // sheet 800 - 24 - 53 = 723. A keyboard of 300 leaves the sheet 423 and the popover as it was.
  const highest = isPopover ? Math.min(560, height - top - bottom) : height - top - 53 - keyboard;
  return (
    <div
      className={styles.panel}
      data-popover={isPopover || undefined}
      style={{ '--highest': `${highest}px` } as CSSProperties}
    >
      <header className={styles.head}>
        {!isPopover && (
          <KelvoGlassButton
            flat
            label="关闭"
            icon={<KelvoLineIcon kind="x" size={20} />}
            data-testid="assignee-close"
            onClick={() => onEnd()}
          />
        )}
        <h2>{title}</h2>
      </header>
      <div className={styles.people}>
        <AssigneeList {...question} onPick={onEnd} />
      </div>
    </div>
  );
}
