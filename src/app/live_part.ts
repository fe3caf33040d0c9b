import type { ProviderContainer } from '../core/providers';
import * as DataProviders from '../data/data_providers';
import * as PlatformProviders from '../data/platform_providers';
import { followSignIn } from '../data/sign_in_steps';
import { keptDrafts } from '../features/chat/composer/kept_drafts';
import { TypingInSight } from '../widgets/keyboard/typing_in_sight';

/** The live link and all that it feeds; also what nobody misses before the first screen stands. */
export function startLivePart(container: ProviderContainer): void {
  container.get(keptDrafts).follow(container.get(DataProviders.messageRepository));
  const typing = new TypingInSight(container.get(PlatformProviders.windowMetrics));
  container.onDispose(() => typing.dispose());
  followSignIn(container);
  container.get(DataProviders.liveLink).value = container.get(DataProviders.wsConnectionManager);
}
