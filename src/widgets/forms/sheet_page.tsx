import type { ReactNode } from 'react';
import { KelvoGlassButton } from '../glass/glass_button';
import { KelvoLineIcon } from '../icons/line_icon';
import styles from './sheet_page.module.css';

/** A further page of a `SheetPageStack`. */
export function SheetPage({
  title,
  onBack,
  children,
}: {
  title: string;
  onBack: () => void;
  children: ReactNode;
}) {
  return (
    <>
      <header className={styles.bar}>
        <KelvoGlassButton
          flat
          label="返回"
          icon={<KelvoLineIcon kind="back" size={22} />}
          data-testid="sheet-pick-back"
          onClick={onBack}
        />
        <h2 className={styles.title}>{title}</h2>
      </header>
      <div className={styles.body}>{children}</div>
    </>
  );
}
