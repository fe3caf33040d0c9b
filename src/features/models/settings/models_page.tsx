import { useEffect } from 'react';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { SkeletonSwap } from '../../../motion/skeleton';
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
import { ProviderList } from './provider_list';
import { type ModelActions, useModelActions } from './use_model_actions';

/** The providers of models that the member has connected, with the models that agents can reply through. */
export function ModelsPage() {
  const client = useProvider(DataProviders.restClient);
  const list = useOwned(() => new ProviderList(client));
  const tests = useOwned(
    () => new ModelTests((providerId, modelId) => client.testProviderModel(providerId, modelId)),
  );
  const actions = useModelActions(list, tests);
  const phase = useRead(list, (list) => list.phase);
  useEffect(() => void list.load(), [list]);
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
        <SkeletonSwap loading={phase === 'loading'} skeleton={<ModelsSkeleton />}>
          {phase === 'failed' ? (
            <div data-testid="models-fail">
              <ContactsStateZone
                failed
                top={80}
                icon={<KelvoLineIcon kind="alert" size={26} />}
                title="模型厂商没有载入"
                onRetry={() => list.load()}
              />
            </div>
          ) : (
            <Providers list={list} tests={tests} actions={actions} />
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
  list: ProviderList;
  tests: ModelTests;
  actions: ModelActions;
}) {
  const providers = useRead(list, (list) => list.providers);
  const hasMore = useRead(list, (list) => list.hasMore);
  const loadingMore = useRead(list, (list) => list.loadingMore);
  if (providers.length === 0) {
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
  return (
    <>
      <p className={styles.note} data-testid="models-count">
        {`${providers.length}${hasMore ? '+' : ''} 个厂商`}
      </p>
      {providers.map((provider) => (
        <ProviderCard
          key={provider.id}
          provider={provider}
          list={list}
          tests={tests}
          actions={actions}
        />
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
