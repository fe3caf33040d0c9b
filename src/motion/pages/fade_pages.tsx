import type { ReactNode } from 'react';
import { PreserveSwitcher } from '../content_swap';
import styles from './fade_pages.module.css';
import { PageScope } from './page_scope';

/** The router's pages: another `pageKey` fades the new page in over the old one, which then goes. */
export function FadePages({ pageKey, children }: { pageKey: string; children: ReactNode }) {
  return (
    <PreserveSwitcher swapKey={pageKey} look={styles.page} className={styles.pages}>
      <PageScope>{children}</PageScope>
    </PreserveSwitcher>
  );
}
