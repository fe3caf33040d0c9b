import type { ProviderContainer } from '../core/providers';
import * as DataProviders from '../data/data_providers';
import { followSignIn } from '../data/sign_in_steps';
import { keptDrafts } from '../features/chat/composer/kept_drafts';

/** The live link and all that it feeds. */
export function startLivePart(container: ProviderContainer): void {
  container.get(keptDrafts).follow(container.get(DataProviders.messageRepository));
  followSignIn(container);
  container.get(DataProviders.liveLink).value = container.get(DataProviders.wsConnectionManager);
}
