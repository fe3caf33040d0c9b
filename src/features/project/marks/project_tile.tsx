import { djb2 } from '../../../core/djb2';
import { KelvoTabIcon } from '../../../widgets/icons/tab_icon';
import { initialOf } from './project_initial';
import styles from './project_tile.module.css';

const hues = 7;
const iconSizes = { large: 24, medium: 20, small: 14 } as const;

/** Stands for a project wherever one is named, always in the same colour. Screen readers hear the name beside it. */
export function ProjectTile({
  projectId,
  name,
  size,
  'data-testid': testId,
}: {
  projectId: string;
  name: string;
  size: keyof typeof iconSizes;
  'data-testid'?: string;
}) {
  const background = `var(--project-hue-${djb2(projectId) % hues})`;
  return (
    <span
      className={styles.tile}
      data-size={size}
      data-testid={testId}
      style={{ background }}
      aria-hidden
    >
      {initialOf(name) || <KelvoTabIcon kind="project" size={iconSizes[size]} />}
    </span>
  );
}
