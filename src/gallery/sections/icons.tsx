/*
 * Draws the icons of four families, each in a captioned cell with two versions next to each other.
 * For line, list and chat icons the names come from the drawing tables themselves, so a new entry
 * there appears without a change here. Tab icons are listed by hand. `Demo` maps each list of
 * names to cells, and `Cell` places the name underneath.
 */
import type { ReactNode } from 'react';
import { ChatIcon, type ChatIconKind } from '../../widgets/icons/chat_icon';
import { chatIconDrawings } from '../../widgets/icons/chat_icon_drawings';
import { KelvoLineIcon, type KelvoLineIconKind } from '../../widgets/icons/line_icon';
import { lineIconPaths } from '../../widgets/icons/line_icon_paths';
import { KelvoListIcon, type KelvoListIconKind } from '../../widgets/icons/list_icon';
import { listIconPaths } from '../../widgets/icons/list_icon_paths';
import { KelvoTabIcon } from '../../widgets/icons/tab_icon';
import { Group } from '../group';
import styles from './icons.module.css';

/**
 * `Object.keys` is typed as returning plain strings, hence the casts. They are not checked, and
 * hold as long as each table is keyed by exactly its icon kinds. Cells follow the order in which
 * the table's entries are written.
 */
const lineKinds = Object.keys(lineIconPaths) as KelvoLineIconKind[];
const listKinds = Object.keys(listIconPaths) as KelvoListIconKind[];
const chatKinds = Object.keys(chatIconDrawings) as ChatIconKind[];
/**
 * No table is read for these, so a new tab icon must be added to this list to be seen.
 */
const tabKinds = ['messages', 'contacts', 'project', 'me'] as const;

/**
 * Line and chat icons are compared at 24 and 14, list icons at 24 and 18. Tab icons keep the one
 * size and show the plain and the selected state instead.
 */
function Demo() {
  return (
    <>
      <Group title="Line icons">
        {lineKinds.map((kind) => (
          <Cell key={kind} name={kind}>
            <KelvoLineIcon kind={kind} size={24} />
            <KelvoLineIcon kind={kind} size={14} />
          </Cell>
        ))}
      </Group>
      <Group title="List icons">
        {listKinds.map((kind) => (
          <Cell key={kind} name={kind}>
            <KelvoListIcon kind={kind} size={24} />
            <KelvoListIcon kind={kind} size={18} />
          </Cell>
        ))}
      </Group>
      <Group title="Tab icons">
        {tabKinds.map((kind) => (
          <Cell key={kind} name={kind}>
            <KelvoTabIcon kind={kind} size={24} />
            <KelvoTabIcon kind={kind} size={24} selected />
          </Cell>
        ))}
      </Group>
      <Group title="Chat icons">
        {chatKinds.map((kind) => (
          <Cell key={kind} name={kind}>
            <ChatIcon kind={kind} size={24} />
            <ChatIcon kind={kind} size={14} />
          </Cell>
        ))}
      </Group>
    </>
  );
}

function Cell({ name, children }: { name: string; children: ReactNode }) {
  return (
    <figure className={styles.cell}>
      <div className={styles.icons}>{children}</div>
      <figcaption>{name}</figcaption>
    </figure>
  );
}

export default { title: 'Icons', Demo };
