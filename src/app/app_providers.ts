import { type Provider, provider } from '../core/providers';
import * as PlatformProviders from '../data/platform_providers';
import { BackHistory } from '../motion/pages/back_history';
import { PageStack } from '../motion/pages/page_stack';
import { BackGestures } from '../motion/pages/predictive_back';
import { KelvoToast } from '../widgets/overlays/kelvo_toast';

export const backHistory: Provider<BackHistory> = provider('backHistory', (ref) => {
  const back = new BackHistory(window);
  ref.onDispose(() => back.dispose());
  return back;
});

/** The system's back swipes, which only a host app tells of. */
export const backGestures: Provider<BackGestures> = provider('backGestures', (ref) => {
  const gestures = new BackGestures(ref.get(PlatformProviders.host), () => history.back());
  ref.onDispose(() => gestures.dispose());
  return gestures;
});

/** The pages, sheets and alerts over the whole app. */
export const pageStack: Provider<PageStack> = provider(
  'pageStack',
  (ref) => new PageStack(ref.get(backHistory)),
);

export const toast: Provider<KelvoToast> = provider('toast', () => new KelvoToast());
