import { KeptTexts } from '../../../data/kept_texts';
import { UnsentFiles } from '../../../data/messages/unsent_files';
import { MemoryFileStore } from '../../../platform/memory_file_store';
import type { TabClaims } from '../../../platform/tab_claims';
import { DraftExtras } from '../composer/draft_extras';
import { KeptDrafts } from '../composer/kept_drafts';
import { RefusedMessages } from '../composer/refused_messages';

type TextsSetup = ConstructorParameters<typeof KeptTexts>[0];
type RefusedSetup = ConstructorParameters<typeof RefusedMessages>[0];

/** For tests: the drafts of a page that has just started. Without `tabs`, it is the only one. */
export function startDrafts({
  storage,
  tab = { getItem: () => null, setItem: () => {}, removeItem: () => {} },
  tabs = { claim: async () => true },
  memberId = () => 'me',
  ...stores
}: Pick<TextsSetup, 'storage'> &
  Partial<Pick<TextsSetup, 'tab' | 'memberId'>> &
  Omit<RefusedSetup, 'drafts'> & {
    tabs?: Pick<TabClaims, 'claim'>;
  }) {
  const texts = new KeptTexts({ storage, tab, tabs, memberId });
  const drafts = new KeptDrafts({ texts, channels: stores.channels });
  const extras = new DraftExtras({
    texts: new KeptTexts({ storage, tab, tabs, memberId, area: 'extras.' }),
    files: new UnsentFiles(new MemoryFileStore()),
  });
  return { texts, drafts, extras, refused: new RefusedMessages({ drafts, ...stores }) };
}
