/*
 * Loads the member's skills page by page and shows either their sections, a skeleton or a
 * statement of what went wrong. The list owns the items, the loaded flag and the last error, and
 * the page reads these to choose the view; only the diagnostics are kept in the page's own state.
 * The same list goes to the actions, so what they change appears in the sections. The install
 * button works only while the sections are shown.
 */
import { useEffect, useState } from 'react';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { useOwned } from '../../core/use_owned';
import { useProvider } from '../../core/use_provider';
import { useRead } from '../../core/use_value';
import * as DataProviders from '../../data/data_providers';
import { ProjectPagedList } from '../../data/project_paged_list';
import { SkeletonSwap } from '../../motion/skeleton';
import { KelvoGlassButton } from '../../widgets/glass/glass_button';
import { KelvoLineIcon, type KelvoLineIconKind } from '../../widgets/icons/line_icon';
import { MeSkeletonCard } from '../../widgets/loaders/skeleton_card';
import { ContactsNavScaffold } from '../../widgets/pages/contacts_nav_scaffold';
import { ContactsStateZone } from '../../widgets/pages/contacts_state_zone';
import { PageBanner } from '../../widgets/pages/page_banner';
import { SkillSections } from './skill_sections';
import { keyOf } from './skill_text';
import styles from './skills_page.module.css';
import { type SkillList, useSkillActions } from './use_skill_actions';

/** The skills that the member's agents can use. */
export function SkillsPage() {
  const client = useProvider(DataProviders.restClient);
  const reads = useProvider(DataProviders.steadyReads);
  /** What is wrong with skills on the machine where the agents live. */
  const [diagnostics, setDiagnostics] = useState<readonly string[]>([]);
  const list: SkillList = useOwned(
    () =>
      new ProjectPagedList({
        reads,
        idOf: keyOf,
        // Runs for the first page and for each later one; the cursor returned here is what the
        // list needs to go on.
        fetch: async (page) => {
          const { skills, nextCursor, diagnostics } = await client.pageSkills(page);
          // No cursor means the first page, so a reload replaces the diagnostics, while those that
          // come with later pages are ignored.
          if (page.cursor === undefined) setDiagnostics(diagnostics);
          return { items: skills, nextCursor };
        },
      }),
  );
  const actions = useSkillActions(list);
  const isLoaded = useRead(list, (list) => list.loaded);
  const error = useRead(list, (list) => list.lastError);
  const kind = error === undefined ? undefined : troubleOf(error);
  // What is there stays while it is only old.
  const trouble = isLoaded && kind === 'failed' ? undefined : kind;
  // After a successful load, a `failed` refresh leaves `trouble` undefined, so the sections stay
  // and installing is possible. An `offline` or `unsupported` answer hides the sections even
  // though the list is loaded.
  const isReady = isLoaded && !trouble;
  // The promise is dropped because the outcome is read from the list itself, through `loaded` and
  // `lastError`.
  useEffect(() => void list.ensure(), [list]);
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
          enabled={isReady}
          data-testid="skills-install"
          onClick={() => void actions.install()}
        />
      }
    >
      <div className={styles.page}>
        <SkeletonSwap loading={!isLoaded && !trouble} skeleton={<MeSkeletonCard rows={4} />}>
          {isReady && <SkillSections list={list} diagnostics={diagnostics} actions={actions} />}
          {trouble && <Trouble key={trouble} kind={trouble} onRetry={() => list.refresh()} />}
        </SkeletonSwap>
      </div>
    </ContactsNavScaffold>
  );
}

/** `offline` and `unsupported`: the machine cannot tell. */
type TroubleKind = 'offline' | 'unsupported' | 'failed';

const troubles: Record<TroubleKind, { icon: KelvoLineIconKind; title: string }> = {
  unsupported: { icon: 'book', title: '当前 Agent 宿主不支持技能管理' },
  offline: { icon: 'cloudOff', title: 'Agent 服务离线，读不到技能' },
  failed: { icon: 'alert', title: '技能清单没有载入' },
};

/**
 * Only these two codes of a `KelvoApiError` get a view of their own. Anything else, such as an
 * error of another class or one without a code, counts as `failed`.
 */
function troubleOf(error: unknown): TroubleKind {
  const code = error instanceof KelvoApiError ? error.code : undefined;
  if (code === 'CAPABILITY_UNSUPPORTED') return 'unsupported';
  return code === 'AGENT_OFFLINE' ? 'offline' : 'failed';
}

/**
 * An unsupported host gets no retry, since asking again would not change what it can do. Only
 * `failed` is passed on as a failure; the other two are shown as states.
 */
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
