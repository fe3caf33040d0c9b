import type { ReactNode } from 'react';
import { usePage } from '../../motion/pages/page_context';
import { KelvoGlassButton } from '../../widgets/glass/glass_button';
import { KelvoLineIcon } from '../../widgets/icons/line_icon';
import { useProfileCard } from './profile_card_context';
import styles from './profile_head.module.css';

/** The way back, or out of the card; a popover is left by a tap beside it. */
export function ProfileHead({
  deeper,
  title,
  action,
  onBack,
}: {
  /** There is a page beneath this one. */
  deeper: boolean;
  /** Only a popover shows it. */
  title?: string;
  action?: ReactNode;
  /** In place of the card's own way back. */
  onBack?: () => void;
}) {
  const card = useProfileCard();
  const goBack = onBack ?? (() => card.back());
  const page = usePage();
  if (!deeper && card.popover) return <div className={styles.gap} />;
  return (
    <div className={styles.head}>
      <KelvoGlassButton
        flat
        label={deeper ? '返回' : '关闭'}
        icon={<KelvoLineIcon kind={deeper ? 'back' : 'x'} size={deeper ? 22 : 20} />}
        onClick={() => (deeper ? goBack() : page?.maybePop())}
      />
      {title && <h2 data-hidden={!card.popover || undefined}>{title}</h2>}
      {action}
    </div>
  );
}
