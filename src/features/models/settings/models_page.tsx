/*
 * Draws the settings page as one of four views: a skeleton, a failure with a retry, an empty
 * notice, or the provider cards. `ModelsPage` creates one `OwnProviders` and one `ModelTests` and
 * hands the same two to `useModelActions`, so what an action changes in `own.list` comes back to
 * the view through `useRead`. An effect asks for the list after mounting. `Providers` is rendered
 * only after a finished load or with at least one row on hand, and it passes `tests` and `actions`
 * on to the cards without using them itself.
 */
import { useEffect } from 'react';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { keptEdits } from '../../../data/kept_edits';
import { OwnProviders } from '../../../data/models/own_providers';
import { useMovingRows } from '../../../motion/list/moving_rows';
import { RowCollapse } from '../../../motion/list/row_collapse';
import { SkeletonSwap } from '../../../motion/skeleton';
import type { ProviderConfigView } from '../../../protocol/provider_config';
import { KelvoGlassButton } from '../../../widgets/glass/glass_button';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { ContactsNavScaffold } from '../../../widgets/pages/contacts_nav_scaffold';
import { ContactsStateZone } from '../../../widgets/pages/contacts_state_zone';
import { PageBanner } from '../../../widgets/pages/page_banner';
import { ProjectLaneMore } from '../../../widgets/rows/project_lane_more';
import { ModelTests } from './model_tests';
import styles from './models_page.module.css';
import { ModelsSkeleton } from './models_skeleton';
import { ProviderCard } from './provider_card';
import { type ModelActions, useModelActions } from './use_model_actions';

/**
 * Declared outside the components, so each render passes the same function to `useMovingRows`.
 */
const idOf = ({ id }: ProviderConfigView) => id;

/** The providers of models that the member has connected, with the models that agents can reply through. */
export function ModelsPage() {
  const client = useProvider(DataProviders.restClient);
  const reads = useProvider(DataProviders.steadyReads);
  const kept = useProvider(keptEdits);
  const own = useOwned(() => new OwnProviders(client, reads, kept));
  const { list } = own;
  // The arrow keeps `testProviderModel` a method call on `client`; handed over bare, it would lose
  // its `this`.
  const tests = useOwned(
    () => new ModelTests((providerId, modelId) => client.testProviderModel(providerId, modelId)),
  );
  const actions = useModelActions(own, tests);
  // One that was just created shows also where the others could not be read.
  const hasRows = useRead(list, (list) => list.loaded || list.items.length > 0);
  // Counts only while `hasRows` is false: with rows on hand, an error leaves the cards standing.
  // Either flag ends the skeleton.
  const hasFailed = useRead(list, (list) => list.error !== undefined);
  // `void` makes the arrow return undefined; React would take a returned promise for a cleanup
  // function.
  useEffect(() => void list.ensure(), [list]);
  return (
    <ContactsNavScaffold
      title="模型管理"
      titleAlways
      grouped
      banner={<PageBanner />}
      trailing={
        <KelvoGlassButton
          label="新建厂商"
          icon={<KelvoLineIcon kind="plus" size={22} />}
          data-testid="models-new-provider"
          onClick={() => void actions.newProvider()}
        />
      }
    >
      <div className={styles.page}>
        <SkeletonSwap loading={!hasRows && !hasFailed} skeleton={<ModelsSkeleton />}>
          {hasRows ? (
            <Providers list={list} tests={tests} actions={actions} />
          ) : (
            <ContactsStateZone
              data-testid="models-fail"
              failed
              top={80}
              icon={<KelvoLineIcon kind="alert" size={26} />}
              title="模型厂商没有载入"
              onRetry={() => list.refresh()}
            />
          )}
        </SkeletonSwap>
      </div>
    </ContactsNavScaffold>
  );
}

function Providers({
  list,
  tests,
  actions,
}: {
  list: OwnProviders['list'];
  tests: ModelTests;
  actions: ModelActions;
}) {
  const providers = useRead(list, (list) => list.items);
  const isPagedIn = useRead(list, (list) => list.pagedIn);
  // `shown` can still hold a row that has left `providers`: it is drawn as leaving until its
  // `RowCollapse` reports back and `done` is called with its id. The last argument is false while
  // `pagedIn` is set, whereas `ProviderCard` passes a constant true.
  const { shown, done } = useMovingRows(providers, idOf, !isPagedIn);
  const hasMore = useRead(list, (list) => list.nextCursor !== undefined);
  const loadingMore = useRead(list, (list) => list.loadingMore);
  // Tests `shown`, not `providers`, so the last card can finish collapsing before the empty notice
  // takes its place.
  if (shown.length === 0) {
    return (
      <div className={styles.empty} data-testid="models-empty">
        <ContactsStateZone
          top={80}
          icon={<KelvoLineIcon kind="zap" size={26} />}
          title="还没有厂商"
          text="Agent 需要绑定你厂商下的模型才能回复。先接入厂商，再在厂商下添加模型。"
        />
      </div>
    );
  }
  // The count covers what is loaded, and the plus sign says that a cursor remains: 50 providers
  // with a further page read as 50+, the same 50 without one as 50.
  return (
    <>
      <p className={styles.note} data-testid="models-count">
        {`${providers.length}${hasMore ? '+' : ''} 个厂商`}
      </p>
      {shown.map(({ key: id, row: provider, born, leaving }) => (
        <RowCollapse key={id} born={born} leaving={leaving} onGone={() => done(id)}>
          <ProviderCard provider={provider} tests={tests} actions={actions} />
        </RowCollapse>
      ))}
      {hasMore && (
        <ProjectLaneMore
          label="展开更多厂商"
          failText="没有取到更多厂商，请检查网络后重试"
          busy={loadingMore}
          onMore={() => list.more()}
          data-testid="models-more"
        />
      )}
      <p className={styles.note}>API Key 保存后仅显示打码后 4 位。</p>
    </>
  );
}
