import { useState } from 'react';
import { useMotionReduce } from '../../../motion/motion_scope';
import { Pressable } from '../../../motion/pressable';
import { KelvoGlassSurface } from '../../../widgets/glass/glass_surface';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import styles from './list_floater.module.css';

/** Leads from further up to the newest messages; it is there while it has a label. */
export function ListFloater({
  label,
  emphasis,
  onClick,
}: {
  label: string | undefined;
  emphasis: boolean;
  onClick: () => void;
}) {
  const reduce = useMotionReduce();
  // On its way out it says what it said.
  const [last, setLast] = useState({ label, emphasis });
  if (label !== undefined && (label !== last.label || emphasis !== last.emphasis)) {
    setLast({ label, emphasis });
  }
  return (
    <Pressable
      kind="object"
      className={styles.place}
      inert={label === undefined}
      data-shown={label !== undefined || undefined}
      data-reduce={reduce || undefined}
      onClick={onClick}
    >
      <KelvoGlassSurface
        glassKind="regular"
        radius={18}
        className={styles.pill}
        data-emphasis={last.emphasis || undefined}
      >
        <KelvoLineIcon kind="arrowDown" size={16} />
        {last.label}
      </KelvoGlassSurface>
    </Pressable>
  );
}
