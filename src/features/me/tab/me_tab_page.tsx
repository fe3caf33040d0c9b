import { useRef } from 'react';
import * as BrandName from '../../../core/brand_name';
import { useProvider } from '../../../core/use_provider';
import { useValue } from '../../../core/use_value';
import { useZh } from '../../../core/use_zh';
import * as DataProviders from '../../../data/data_providers';
import { loadedAppUpdate } from '../../../data/update/loaded_app_update';
import { ScrollEdgeFade } from '../../../motion/scroll_edge_fade';
import { useMeTabTop } from '../../../widgets/duo/duo_top_bar';
import { useReduceTransparency } from '../../../widgets/glass/kelvo_glass';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import { KelvoGroupRow } from '../../../widgets/rows/group_row';
import { KelvoGroupSection } from '../../../widgets/rows/group_section';
import { useTabBarDocked } from '../../../widgets/tab_bar/tab_bar_docked';
import { useTabScrollTop } from '../../../widgets/tab_bar/tab_scroll_top';
import { useTabBarRoom } from '../../../widgets/tab_bar/use_tab_bar_room';
import { AppLockMeRow } from '../../app_lock/app_lock_me_row';
import { LogoutButton } from '../account/logout_button';
import { useChangePassword } from '../account/use_change_password';
import { type MePageKind, useOpenMePage, usePageBeside } from '../me_pages';
import type { MeTabProps } from '../open';
import { MeNotifyHideRow } from '../settings/notify_hide_row';
import { MePromoRow } from '../settings/promo_row';
import { themeNames } from '../settings/theme_page';
import { MeUpdateRow } from '../settings/update_row';
import { themePref } from '../theme_pref';
import { EditButton, MeHero } from './me_hero';
import styles from './me_tab_page.module.css';
import { useGlide } from './use_glide';
import { useMeFacts } from './use_me_facts';

const blue = 'var(--info)';
const amber = 'var(--warning)';
const grey = 'var(--me-grey)';

/** The member's own corner of the app: who they are here, and the settings. */
export function MeTabPage({ scrollToTopSignal, pad }: MeTabProps) {
  const top = useMeTabTop();
  const frame = useOverlayFrame();
  const bar = useTabBarRoom(pad);
  const docked = useTabBarDocked();
  const reserve = 24 + (docked ? frame.bottom : bar.height + bar.bottom);
  const solid = useReduceTransparency();
  const zh = useZh();
  const scroller = useRef<HTMLDivElement>(null);
  useTabScrollTop(scroller, scrollToTopSignal);
  const facts = useMeFacts();
  const { signature = '', orgNames = '' } = useValue(useProvider(DataProviders.authStore));
  const below = useRef<HTMLDivElement>(null);
  useGlide(below, `${orgNames !== ''} ${signature !== ''}`);
  return (
    <ScrollEdgeFade
      scroller={scroller}
      // On a dual screen it reaches to where the bar over the page ends.
      bandHeight={top === frame.top + 44 ? frame.top : top - 8}
      fadeHeight={16}
      reduceTransparency={solid}
      className={styles.page}
    >
      <div
        ref={scroller}
        className={styles.scroller}
        style={{ paddingTop: top, paddingBottom: reserve, scrollPaddingBottom: reserve }}
      >
        <MeHero />
        <div ref={below}>
          <EditButton signature={facts.signature} />
          <SettingsGroups {...facts} />
          <LogoutButton />
          <p className={styles.version}>{BrandName.versionLabelFor(zh)}</p>
        </div>
      </div>
    </ScrollEdgeFade>
  );
}

function SettingsGroups({
  compactPercent,
  deviceCount,
  pageLeft,
}: Pick<ReturnType<typeof useMeFacts>, 'compactPercent' | 'deviceCount' | 'pageLeft'>) {
  const theme = useValue(useProvider(themePref));
  const update = useValue(useProvider(loadedAppUpdate));
  const beside = usePageBeside();
  const openPage = useOpenMePage();
  const changePassword = useChangePassword();
  const toPage = (kind: MePageKind) => ({
    chevron: true,
    selected: kind === beside,
    'data-testid': `me-row-${kind}`,
    onClick: () => void openPage(kind).then(() => pageLeft(kind)),
  });
  // A line next to the highlighted row would blur its edge.
  const hasLine = (...neighbours: readonly (MePageKind | undefined)[]) =>
    beside === undefined || !neighbours.includes(beside);
  return (
    <>
      <KelvoGroupSection>
        <KelvoGroupRow
          {...toPage('theme')}
          icon={{ kind: 'sun', background: grey }}
          title="外观"
          value={themeNames[theme]}
        />
      </KelvoGroupSection>
      <KelvoGroupSection title="设置">
        <KelvoGroupRow
          {...toPage('models')}
          icon={{ kind: 'brain', background: blue }}
          title="模型管理"
        />
        <KelvoGroupRow
          {...toPage('skills')}
          icon={{ kind: 'book', background: blue }}
          title="技能管理"
          topDivider={hasLine('models', 'skills')}
        />
        <KelvoGroupRow
          {...toPage('autoCompact')}
          icon={{ kind: 'gauge', background: blue }}
          title="自动压缩"
          value={compactPercent !== undefined && `${compactPercent}%`}
          topDivider={hasLine('skills', 'autoCompact')}
        />
        <KelvoGroupRow
          {...toPage('devices')}
          icon={{ kind: 'drive', background: grey }}
          title="设备与存储"
          value={deviceCount !== undefined && `${deviceCount} 台`}
          topDivider={hasLine('autoCompact', 'devices')}
        />
        <MeNotifyHideRow topDivider={hasLine('devices')} />
      </KelvoGroupSection>
      <KelvoGroupSection title="账号与安全">
        <KelvoGroupRow
          icon={{ kind: 'lock', background: amber }}
          title="修改密码"
          chevron
          data-testid="me-row-password"
          onClick={() => void changePassword()}
        />
        <AppLockMeRow {...toPage('appLock')} topDivider={hasLine('appLock')} />
        <MePromoRow topDivider={hasLine('appLock')} />
      </KelvoGroupSection>
      {update && (
        <KelvoGroupSection>
          <MeUpdateRow center={update} />
        </KelvoGroupSection>
      )}
    </>
  );
}
