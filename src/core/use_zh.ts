import { useSyncExternalStore } from 'react';
import * as BrandName from './brand_name';

/** Whether the brand's name is shown in Chinese; follows the device's languages. */
export function useZh(): boolean {
  return useSyncExternalStore(listenToLanguages, readZh);
}

function readZh(): boolean {
  return BrandName.isZh(navigator.languages);
}

function listenToLanguages(onChange: () => void): () => void {
  window.addEventListener('languagechange', onChange);
  return () => window.removeEventListener('languagechange', onChange);
}
