/*
 * Shows what a task asks for, as text or as an editor, and a second editor head that appears when
 * the first has scrolled off the top. All parts take the same `editing` value: a set `edit` means
 * that a change is under way. They read the saving state from the controller, so the buttons in
 * both heads agree. Only the pinned head has state of its own, which follows the scroll position.
 */
import { useEffect, useRef, useState } from 'react';
import { useToday } from '../../../core/use_today';
import { useValue } from '../../../core/use_value';
import { scrollerOf } from '../../../motion/scroll_follow';
import type { ProjectTaskView } from '../../../protocol/project_task';
import {
  ProjectContentEditHead,
  ProjectContentEditSection,
  ProjectContentSection,
} from './project_content_section';
import type { ProjectTaskDetailController } from './project_task_detail_controller';
import styles from './task_content_place.module.css';
import { TaskPlace } from './task_place';
import { editedLineOf } from './task_section_data';
import type { ContentEditing } from './use_content_edit';

interface ContentProps {
  controller: ProjectTaskDetailController;
  editing: ContentEditing;
}

/** What is to be done; the member may change it until the work begins. */
export function TaskContentPlace({
  controller,
  editing,
  task,
}: ContentProps & { task: ProjectTaskView }) {
  const { edit, begin } = editing;
  const { taskId, content } = task;
  const editedLine = editedLineOf(task, useToday());
  // During an edit this is a constant, so a change of the task's content does not show in it.
  // Otherwise it names the values that the section draws, and `editable` stands for the presence
  // of `begin`.
  const shows = edit
    ? { isEdited: true }
    : { taskId, content, editedLine, editable: begin !== undefined };
  return (
    <TaskPlace shows={shows}>
      {() =>
        edit ? (
          <TaskContentEditor controller={controller} editing={editing} />
        ) : (
          <ProjectContentSection
            taskId={taskId}
            content={content}
            editedLine={editedLine}
            onEdit={begin}
          />
        )
      }
    </TaskPlace>
  );
}

/** The text while the member changes it; it outlives the task. */
export function TaskContentEditor({ controller, editing: { edit, save, cancel } }: ContentProps) {
  // Any action that keeps the controller busy counts as saving here, not just the save itself.
  const isSaving = useValue(controller.busy) !== undefined;
  return (
    edit && (
      <ProjectContentEditSection
        edit={edit}
        isSaving={isSaving}
        onCancel={(button) => void cancel(button)}
        onSave={() => void save()}
      />
    )
  );
}

/** Stays under the top bar once the buttons beside the text have scrolled away; stands before all sections. */
export function PinnedEditHead({ controller, editing }: ContentProps) {
  const { edit, save, cancel } = editing;
  const isSaving = useValue(controller.busy) !== undefined;
  const place = useRef<HTMLDivElement>(null);
  const [isPinned, setIsPinned] = useState(false);
  // Watches the head beside the text, reached through `edit.head`, and starts over with each new
  // `edit`. Without an edit or a scroller nothing is observed.
  useEffect(() => {
    const head = edit?.head.current;
    const scroller = place.current && scrollerOf(place.current);
    if (!head || !scroller) return;
    // The scroll padding stands for the height covered at the top. With 56px the watched area
    // begins 56 pixels lower; `auto` parses to NaN and counts as 0.
    const top = Number.parseFloat(getComputedStyle(scroller).scrollPaddingTop) || 0;
    const observer = new IntersectionObserver(
      (changes) => {
        // One call can bring several changes in order of time; the last is the current one.
        const entry = changes.at(-1);
        if (!entry?.rootBounds) return;
        // Not being whole is not enough, as a head cut off at the lower edge is not whole either.
        // Its top must also lie above the watched area: with the area starting at 56, a head at 40
        // is pinned and one at 900 is not.
        const isWhole = entry.intersectionRatio === 1;
        setIsPinned(!isWhole && entry.boundingClientRect.top < entry.rootBounds.top);
      },
      { root: scroller, rootMargin: `${-top}px 0px 0px`, threshold: [0, 1] },
    );
    observer.observe(head);
    // The reset keeps the next edit from starting out pinned.
    return () => {
      observer.disconnect();
      setIsPinned(false);
    };
  }, [edit]);
  // The div stays without an edit too, because the effect finds the scroller through it.
  return (
    <div ref={place} className={styles.pinned}>
      {edit && isPinned && (
        <ProjectContentEditHead
          pinned
          edit={edit}
          isSaving={isSaving}
          onCancel={(button) => void cancel(button)}
          onSave={() => void save()}
        />
      )}
    </div>
  );
}
