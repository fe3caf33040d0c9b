import type { ProviderContainer } from '../core/providers';
import * as DataProviders from '../data/data_providers';
import * as PlatformProviders from '../data/platform_providers';
import { followSignIn } from '../data/sign_in_steps';
import { refusedMessages } from '../features/chat/composer/refused_messages';
import { themePref } from '../features/me/theme_pref';
import { clickAfterDrags } from '../motion/taps_after_drags';
import { TypingInSight } from '../widgets/keyboard/typing_in_sight';

/** The live link and all that it feeds; also what nobody misses before the first screen stands. */
export function startLivePart(container: ProviderContainer): void {
  void container.get(DataProviders.keptMessages).restore();
  // It listens from now on.
  container.get(refusedMessages);
  const typing = new TypingInSight(container.get(PlatformProviders.windowMetrics));
  container.onDispose(() => typing.dispose());
  container.onDispose(clickAfterDrags());
  noteTheme(container);
  followSignIn(container);
  container.get(DataProviders.liveLink).value = container.get(DataProviders.wsConnectionManager);
}

/** For the script in index.html, which cannot read the choice itself. */
function noteTheme(container: ProviderContainer): void {
  const theme = container.get(themePref);
  const note = () => {
    try {
      localStorage.theme = theme.value;
    } catch {
      // A browser may keep it from pages; then each start begins in the system's theme.
    }
  };
  note();
  container.onDispose(theme.listen(note));
}
