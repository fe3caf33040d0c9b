/*
 * Renders a titled group with one icon row for each text, in the order given. The first row stands
 * bare and later ones are wrapped in a divided row, so the wrapper's divider belongs to a row that
 * has another before it.
 */
import { KelvoLineIcon } from '../../widgets/icons/line_icon';
import { inOrder } from '../../widgets/markdown/in_order';
import { KelvoGroupDivided } from '../../widgets/rows/group_divided';
import { KelvoGroupSection } from '../../widgets/rows/group_section';
import styles from './skill_warnings.module.css';

/** What was found to be wrong with skills. */
export function SkillWarnings({
  title,
  count,
  texts,
}: {
  title: string;
  /**
   * Ready-made text for the end of the title line; it is not derived from `texts` here.
   */
  count?: string;
  texts: readonly string[];
}) {
  return (
    <KelvoGroupSection title={title} titleTrailing={count}>
      {inOrder(texts, (text, index) =>
        index === 0 ? (
          <Warning text={text} />
        ) : (
          <KelvoGroupDivided>
            <Warning text={text} />
          </KelvoGroupDivided>
        ),
      )}
    </KelvoGroupSection>
  );
}

function Warning({ text }: { text: string }) {
  return (
    <div className={styles.warning}>
      <KelvoLineIcon kind="triangleAlert" size={18} />
      <span className={styles.text}>{text}</span>
    </div>
  );
}
