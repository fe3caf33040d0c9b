/*
 * Shows the settings for automatic compaction: the default percentage on a slider, and below it
 * the agents that have their own. `CompactSettings` loads both and its `phase` picks between
 * skeleton, failure and content. From then on the default is handled by a `CompactLine`, which
 * delays and orders the saving, while the agents stay with `CompactSettings`. A confirmed default
 * is also written to `compactDefault`, which is shared outside the page.
 */
import { useEffect } from 'react';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import { answerOrRead } from '../../../data/answer_once';
import * as DataProviders from '../../../data/data_providers';
import * as PlatformProviders from '../../../data/platform_providers';
import { SkeletonSwap } from '../../../motion/skeleton';
import { inBackground } from '../../../platform/app_lifecycle';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { MeSkeletonCard } from '../../../widgets/loaders/skeleton_card';
import { useReports } from '../../../widgets/overlays/use_reports';
import { ContactsNavScaffold } from '../../../widgets/pages/contacts_nav_scaffold';
import { ContactsStateZone } from '../../../widgets/pages/contacts_state_zone';
import { PageBanner } from '../../../widgets/pages/page_banner';
import { KelvoGroupSection } from '../../../widgets/rows/group_section';
import styles from './auto_compact_page.module.css';
import { CompactAgents } from './compact_agents';
import { compactDefault } from './compact_default';
import { CompactLine } from './compact_line';
import { CompactSettings } from './compact_settings';
import { CompactSlider } from './compact_slider';

/** How full the context of the member's agents may get before it is compacted. */
export function AutoCompactPage() {
  const client = useProvider(DataProviders.restClient);
  const reads = useProvider(DataProviders.steadyReads);
  const settings = useOwned(() => new CompactSettings(client, reads));
  // The other settings can be read without subscribing to them here: `defaultPct` and the agents
  // are set before `phase` turns to 'ready', and listeners are told after that.
  const phase = useRead(settings, (settings) => settings.phase);
  // `void` drops the promise, because an effect may return nothing but a cleanup function.
  useEffect(() => void settings.load(), [settings]);
  return (
    <ContactsNavScaffold title="自动压缩" titleAlways grouped banner={<PageBanner />}>
      <div className={styles.page}>
        <SkeletonSwap loading={phase === 'loading'} skeleton={<MeSkeletonCard rows={3} />}>
          {phase === 'failed' ? (
            <ContactsStateZone
              failed
              top={88}
              icon={<KelvoLineIcon kind="alert" size={26} />}
              title="没能载入自动压缩设置"
              onRetry={() => settings.load()}
            />
          ) : (
            <>
              <DefaultLine percent={settings.defaultPct} />
              <CompactAgents settings={settings} />
            </>
          )}
        </SkeletonSwap>
      </div>
    </ContactsNavScaffold>
  );
}

function DefaultLine({ percent }: { percent: number }) {
  const client = useProvider(DataProviders.restClient);
  const auth = useProvider(DataProviders.authStore);
  const known = useProvider(compactDefault);
  const reports = useReports();
  const line = useOwned(() => {
    // Kept from the time the line is made, so that a save that runs later can tell whether the
    // same member is still signed in.
    const { memberId } = auth.value;
    return new CompactLine({
      percent,
      save: async (chosen) => {
        // The last choice is sent after the page has gone, when somebody else may have signed in.
        if (auth.value.memberId !== memberId) throw new Error('signed out');
        // Only the default matters when the settings are read back, so one agent is enough for the
        // page. The change counts as made when the default that was read equals the chosen one.
        const { defaultPct } = await answerOrRead(
          client.updateMyAutoCompact(chosen),
          () => client.getMyAutoCompact({ limit: 1 }),
          (now) => now.defaultPct === chosen,
        );
        // Checked a second time because the member may have changed during the request. `known`
        // outlives the page and is emptied at sign-out, so a late answer would otherwise show one
        // member's percentage to the next.
        if (auth.value.memberId === memberId) known.value = defaultPct;
        // The line takes this as confirmed, and shows it unless a newer choice waits. It may
        // differ from `chosen`.
        return defaultPct;
      },
      onRefused: () => reports.failed('默认压缩线没改成，已恢复'),
    });
  });
  const { state: lifecycle } = useProvider(PlatformProviders.lifecycle);
  // A choice waits 400 ms before it is sent, and timers may stand still in the background. A
  // choice made 100 ms before the app is left is therefore sent at once, or right after a request
  // that is still running.
  useEffect(
    () => lifecycle.listen((state) => inBackground(state) && line.settle()),
    [lifecycle, line],
  );
  return (
    <KelvoGroupSection footer="没单独调过的同事按这条线压缩">
      <CompactSlider line={line} />
    </KelvoGroupSection>
  );
}
