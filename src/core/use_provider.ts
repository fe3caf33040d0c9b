import { createContext, useContext } from 'react';
import type { Provider, ProviderContainer } from './providers';

export const ContainerContext = createContext<ProviderContainer | null>(null);

/** The long-lived object that `provider` names. */
export function useProvider<T>(provider: Provider<T>): T {
  const container = useContext(ContainerContext);
  if (!container) throw new Error(`no container around a view that needs ${provider.name}`);
  return container.get(provider);
}
