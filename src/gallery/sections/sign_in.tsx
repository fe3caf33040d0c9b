import { useState } from 'react';
import { override, ProviderContainer } from '../../core/providers';
import { ContainerContext } from '../../core/use_provider';
import { useValue } from '../../core/use_value';
import * as DataProviders from '../../data/data_providers';
import * as PlatformProviders from '../../data/platform_providers';
import { LoginPage } from '../../features/login/login_page';
import { usePaneStack } from '../../motion/pages/page_context';
import { PageStackView } from '../../motion/pages/page_stack_view';
import { MemoryKeyValueStorage } from '../../platform/key_value_storage';
import type { GallerySection } from '../section';

/** The real pages in front of the local server; the app's own sign-in is left alone. */
function Demo() {
  const [container] = useState(
    () =>
      new ProviderContainer([
        override(DataProviders.authBootstrap, undefined),
        override(PlatformProviders.storage, new MemoryKeyValueStorage()),
      ]),
  );
  // A stack of its own, so that its pages find the container too.
  const stack = usePaneStack();
  const auth = container.get(DataProviders.authStore);
  const { loggedIn, name } = useValue(auth);
  if (!loggedIn) {
    return (
      <ContainerContext value={container}>
        <PageStackView stack={stack} root={<LoginPage />} />
      </ContainerContext>
    );
  }
  return (
    <button type="button" onClick={() => auth.forceLogout()}>
      {name}: sign out
    </button>
  );
}

export default { title: 'Sign-in', Demo } satisfies GallerySection;
