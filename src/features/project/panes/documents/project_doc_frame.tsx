import { ArriveFade } from '../../../../motion/arrive_fade';
import { Pressable } from '../../../../motion/pressable';
import { ChatIcon } from '../../../../widgets/icons/chat_icon';
import { KelvoMarkdownView } from '../../../../widgets/markdown/kelvo_markdown_view';
import { ContactsStateZone } from '../../../../widgets/pages/contacts_state_zone';
import styles from './project_doc_frame.module.css';

/** A text of the project to read, and the way to its editor. */
export function ProjectDocFrame({
  id,
  text,
  editLabel,
  onEdit,
  saved,
  saves,
  emptyTitle,
  emptyText,
}: {
  id: string;
  text: string;
  editLabel: string;
  /** Absent for those who may only read it. */
  onEdit: (() => void) | undefined;
  /** When it was saved, in words. */
  saved?: string;
  /** How often it was saved here: it fades in again each time. */
  saves: number;
  emptyTitle: string;
  emptyText: string;
}) {
  return (
    <>
      {onEdit && (
        <div className={styles.tools} data-testid="doc-tool">
          {saved && (
            <span className={styles.saved} data-testid="doc-saved-at">
              {saved}
            </span>
          )}
          <Pressable
            kind="text"
            className={styles.edit}
            aria-label={editLabel}
            data-testid="doc-edit"
            onClick={onEdit}
          >
            编辑
          </Pressable>
        </div>
      )}
      <ArriveFade arrive={false} token={saves}>
        {text.trim() ? (
          <div className={styles.text} data-testid="doc-read">
            <KelvoMarkdownView messageId={id} text={text} kind="document" />
          </div>
        ) : (
          <div data-testid="doc-empty">
            <ContactsStateZone
              icon={<ChatIcon kind="doc" size={26} />}
              title={emptyTitle}
              text={emptyText}
              top={64}
            />
          </div>
        )}
      </ArriveFade>
    </>
  );
}
