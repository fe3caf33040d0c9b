import { useEffect } from 'react';
import { useOwned } from '../../core/use_owned';
import { useProvider } from '../../core/use_provider';
import { useValue } from '../../core/use_value';
import * as DataProviders from '../../data/data_providers';
import { SkeletonSwap } from '../../motion/skeleton';
import { KelvoGlassButton } from '../../widgets/glass/glass_button';
import { KelvoLineIcon, type KelvoLineIconKind } from '../../widgets/icons/line_icon';
import { MeSkeletonCard } from '../../widgets/loaders/skeleton_card';
import { ContactsNavScaffold } from '../../widgets/pages/contacts_nav_scaffold';
import { ContactsStateZone } from '../../widgets/pages/contacts_state_zone';
import { PageBanner } from '../../widgets/pages/page_banner';
import { SkillList, type SkillsShown } from './skill_list';
import { SkillSections } from './skill_sections';
import styles from './skills_page.module.css';
import { useSkillActions } from './use_skill_actions';

/** The skills that the member's agents can use. */
export function SkillsPage() {
  const client = useProvider(DataProviders.restClient);
  const list = useOwned(() => new SkillList(client));
  const shown = useValue(list);
  const actions = useSkillActions(list);
  const { phase } = shown;
  useEffect(() => void list.load(), [list]);
  return (
    <ContactsNavScaffold
      title="技能管理"
      titleAlways
      grouped
      banner={<PageBanner />}
      trailing={
        <KelvoGlassButton
          label="安装技能"
          icon={<KelvoLineIcon kind="plus" size={22} />}
          enabled={phase === 'ready'}
          data-testid="skills-install"
          onClick={() => void actions.install()}
        />
      }
    >
      <div className={styles.page}>
        <SkeletonSwap loading={phase === 'loading'} skeleton={<MeSkeletonCard rows={4} />}>
          {phase === 'ready' && <SkillSections shown={shown} list={list} actions={actions} />}
          {phase !== 'ready' && phase !== 'loading' && (
            <Trouble key={phase} kind={phase} onRetry={() => list.load()} />
          )}
        </SkeletonSwap>
      </div>
    </ContactsNavScaffold>
  );
}

type TroubleKind = Exclude<SkillsShown['phase'], 'loading' | 'ready'>;

const troubles: Record<TroubleKind, { icon: KelvoLineIconKind; title: string }> = {
  unsupported: { icon: 'book', title: '当前 Agent 宿主不支持技能管理' },
  offline: { icon: 'cloudOff', title: 'Agent 服务离线，读不到技能' },
  failed: { icon: 'alert', title: '技能清单没有载入' },
};

function Trouble({ kind, onRetry }: { kind: TroubleKind; onRetry: () => Promise<void> }) {
  const { icon, title } = troubles[kind];
  return (
    <ContactsStateZone
      failed={kind === 'failed'}
      top={80}
      icon={<KelvoLineIcon kind={icon} size={26} />}
      title={title}
      onRetry={kind === 'unsupported' ? undefined : onRetry}
    />
  );
}
