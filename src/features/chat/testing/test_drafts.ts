import { KeptTexts } from '../../../data/kept_texts';
import type { MessageRepository } from '../../../data/messages/message_repository';
import type { TabClaims } from '../../../platform/tab_claims';
import { KeptDrafts } from '../composer/kept_drafts';

type TextsSetup = ConstructorParameters<typeof KeptTexts>[0];
type DraftsSetup = ConstructorParameters<typeof KeptDrafts>[0];

/** For tests: the drafts of a page that has just started. Without `tabs`, it is the only one. */
export function startDrafts({
  storage,
  tab = { getItem: () => null, setItem: () => {}, removeItem: () => {} },
  tabs = { claim: async () => true },
  memberId = () => 'me',
  messages,
  ...stores
}: Pick<TextsSetup, 'storage'> &
  Partial<Pick<TextsSetup, 'tab' | 'memberId'>> &
  Omit<DraftsSetup, 'texts'> & {
    messages: MessageRepository;
    tabs?: Pick<TabClaims, 'claim'>;
  }) {
  const texts = new KeptTexts({ storage, tab, tabs, memberId });
  const drafts = new KeptDrafts({ texts, ...stores });
  drafts.follow(messages);
  return { texts, drafts };
}
