import { type Provider, provider } from '../../core/providers';
import { nowMs } from '../../core/time_stamp_util';
import * as DataProviders from '../data_providers';
import * as PlatformProviders from '../platform_providers';
import { ModelSwitchCandidateRule } from './model_switch_candidate_rule';
import { ModelVendorCatalogStore } from './model_vendor_catalog_store';

/** Loads from when it is built, and again at each later sign-in. */
export const modelVendors: Provider<ModelVendorCatalogStore> = provider('modelVendors', (ref) => {
  const client = ref.get(DataProviders.restClient);
  const auth = ref.get(DataProviders.authStore);
  const vendors = new ModelVendorCatalogStore({
    fetch: (etag) => client.fetchModelVendors(etag),
    files: ref.get(PlatformProviders.files),
    now: nowMs,
  });
  const start = () => {
    if (auth.value.loggedIn) void vendors.start();
  };
  start();
  ref.onDispose(
    auth.listen((now, before) => {
      if (now.loggedIn !== before.loggedIn) start();
    }),
  );
  ref.onDispose(() => vendors.dispose());
  return vendors;
});

export const modelSwitchCandidates: Provider<ModelSwitchCandidateRule> = provider(
  'modelSwitchCandidates',
  (ref) => {
    const rule = new ModelSwitchCandidateRule({
      client: ref.get(DataProviders.restClient),
      now: nowMs,
    });
    DataProviders.onSignOut(ref, () => rule.clearOnLogout());
    return rule;
  },
);
