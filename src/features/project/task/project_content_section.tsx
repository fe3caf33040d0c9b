import type { ReactNode, Ref } from 'react';
import { useValue } from '../../../core/use_value';
import { Pressable } from '../../../motion/pressable';
import { enterGoesOn } from '../../../widgets/keyboard/form_keyboard';
import { KelvoMarkdownView } from '../../../widgets/markdown/kelvo_markdown_view';
import { KelvoGroupSection } from '../../../widgets/rows/group_section';
import type { ProjectContentEdit } from './project_content_edit';
import styles from './project_content_section.module.css';

/** What a task is about. */
export function ProjectContentSection({
  taskId,
  content,
  editedLine,
  onEdit,
}: {
  taskId: string;
  content: string;
  /** By `ProjectFlowText.contentEdited`. */
  editedLine?: string;
  /** Only while the text may be changed. */
  onEdit?: () => void;
}) {
  return (
    <section>
      <HeadRow note={editedLine}>
        {onEdit && (
          <HeadButton label="编辑" enabled data-testid="task-content-edit" onClick={onEdit} />
        )}
      </HeadRow>
      <KelvoGroupSection>
        <div className={styles.content}>
          {content.trim() ? (
            <KelvoMarkdownView messageId={`task-content-${taskId}`} text={content} />
          ) : (
            <span className={styles.nothing}>（无内容）</span>
          )}
        </div>
      </KelvoGroupSection>
    </section>
  );
}

interface EditHeadProps {
  edit: ProjectContentEdit;
  isSaving: boolean;
  /** Gives the button, to ask beside it whether the changes may be lost. */
  onCancel: (button: Element) => void;
  onSave: () => void;
}

/** The same while the member changes it. */
export function ProjectContentEditSection(head: EditHeadProps) {
  const { edit } = head;
  const { title, content } = useValue(edit.written);
  const titleError = useValue(edit.titleError);
  return (
    <form onKeyDown={enterGoesOn}>
      <ProjectContentEditHead {...head} />
      <KelvoGroupSection>
        <input
          ref={edit.titleField}
          className={styles.title}
          value={title}
          aria-label="标题"
          aria-invalid={titleError !== undefined}
          autoComplete="off"
          enterKeyHint="next"
          data-testid="task-content-title"
          onChange={({ target }) => edit.enterTitle(target.value)}
        />
        {titleError && (
          <div role="alert" className={styles.titleError} data-testid="task-content-title-error">
            {titleError}
          </div>
        )}
        <textarea
          ref={focusAtEnd}
          className={styles.body}
          value={content}
          aria-label="任务内容"
          data-testid="task-content-body"
          onChange={({ target }) => edit.enterBody(target.value)}
        />
      </KelvoGroupSection>
    </form>
  );
}

/** `pinned` stays under the page's top bar while the one in the section is out of sight. */
export function ProjectContentEditHead({
  edit,
  isSaving,
  pinned = false,
  onCancel,
  onSave,
}: EditHeadProps & { pinned?: boolean }) {
  // Both decide whether it can be saved.
  useValue(edit.dirty);
  const stale = useValue(edit.stale);
  const end = pinned ? '-pinned' : '';
  return (
    <div className={pinned ? styles.pinned : undefined}>
      <HeadRow ref={pinned ? undefined : edit.head}>
        <HeadButton
          label="取消"
          enabled={!isSaving}
          data-testid={`task-content-cancel${end}`}
          onClick={onCancel}
        />
        <HeadButton
          label="保存"
          strong
          enabled={edit.canSave && !isSaving}
          data-testid={`task-content-save${end}`}
          onClick={onSave}
        />
      </HeadRow>
      {stale && (
        <div role="alert" className={styles.stale} data-testid={`task-content-error${end}`}>
          {stale.message}
        </div>
      )}
    </div>
  );
}

function HeadRow({
  note,
  ref,
  children,
}: {
  note?: string;
  ref?: Ref<HTMLDivElement>;
  children: ReactNode;
}) {
  return (
    <div ref={ref} className={styles.head}>
      <h2>任务内容</h2>
      <span className={styles.note}>{note}</span>
      {children}
    </div>
  );
}

function HeadButton({
  label,
  enabled,
  strong = false,
  onClick,
  'data-testid': testId,
}: {
  label: string;
  enabled: boolean;
  strong?: boolean;
  onClick: (button: Element) => void;
  'data-testid': string;
}) {
  return (
    <Pressable
      kind="text"
      className={styles.button}
      disabled={!enabled}
      data-strong={strong || undefined}
      data-testid={testId}
      onClick={({ currentTarget }) => onClick(currentTarget)}
    >
      {label}
    </Pressable>
  );
}

/** The member goes on where the text ends. */
function focusAtEnd(field: HTMLTextAreaElement | null): void {
  field?.setSelectionRange(field.value.length, field.value.length);
  field?.focus();
}
