import { useEffect, useState } from 'react';
import { useIsShown } from '../../../core/use_is_shown';
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { ArriveFade } from '../../../motion/arrive_fade';
import type { PromoBackfillView } from '../../../protocol/my_settings';
import { useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import { useReports } from '../../../widgets/overlays/use_reports';
import { useOfflineGuard } from '../../../widgets/pages/use_offline_guard';
import { KelvoGroupRow } from '../../../widgets/rows/group_row';
import { PromoBinding } from './promo_binding';
import styles from './promo_row.module.css';
import * as PromoTexts from './promo_texts';

const icon = { kind: 'percent', background: 'var(--warning)' } as const;

/** The promotion code of the account. A new member can still fill one in; nothing shows where there is none. */
export function MePromoRow({ topDivider }: { topDivider: boolean }) {
  const [view, setView] = useState<PromoBackfillView>({ state: 'hidden' });
  const isOffline = useOfflineGuard();
  const setup = {
    client: useProvider(DataProviders.restClient),
    overlays: useOverlays(),
    reports: useReports(),
    isShown: useIsShown(),
    onView: setView,
  };
  const [binding] = useState(() => new PromoBinding(setup));
  const reads = useProvider(DataProviders.steadyReads);
  useEffect(() => {
    void reads.readFor(binding, () => binding.load());
    return () => reads.stopTrying(binding);
  }, [reads, binding]);
  if (view.state === 'hidden') return null;
  return (
    <ArriveFade key={view.state}>
      {view.state === 'open' ? (
        <KelvoGroupRow
          icon={icon}
          title="推广码"
          subtitle={PromoTexts.deadlineText(view.deadline)}
          chevron
          topDivider={topDivider}
          data-testid="promo-open"
          onClick={() => {
            if (!isOffline()) void binding.run();
          }}
        />
      ) : (
        <KelvoGroupRow
          icon={icon}
          title="推广码"
          value={
            <span className={styles.code} role="img" aria-label={`已绑定推广码 ${view.code}`}>
              {view.code}
            </span>
          }
          topDivider={topDivider}
          data-testid="promo-bound"
        />
      )}
    </ArriveFade>
  );
}
