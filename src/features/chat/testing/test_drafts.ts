import { KeptTexts } from '../../../data/kept_texts';
import type { MessageRepository } from '../../../data/messages/message_repository';
import type { TabClaims } from '../../../platform/tab_claims';
import { KeptDrafts } from '../composer/kept_drafts';
import { UnsentWords } from '../composer/unsent_words';

type TextsSetup = ConstructorParameters<typeof KeptTexts>[0];
type WordsSetup = ConstructorParameters<typeof UnsentWords>[0];

/** For tests: what a page that has just started keeps of the member's messages. Without `tabs`, it is the only one. */
export function startDrafts({
  storage,
  tab = { getItem: () => null, setItem: () => {}, removeItem: () => {} },
  tabs = { claim: async () => true },
  memberId = () => 'me',
  messages,
  ...stores
}: Pick<TextsSetup, 'storage'> &
  Partial<Pick<TextsSetup, 'tab' | 'memberId'>> &
  Pick<WordsSetup, 'channels' | 'members'> & {
    messages: MessageRepository;
    tabs?: Pick<TabClaims, 'claim'>;
  }) {
  const textsOf = (area?: string) => new KeptTexts({ storage, tab, tabs, memberId, area });
  const texts = textsOf();
  const drafts = new KeptDrafts({ texts, ...stores });
  const unsent = new UnsentWords({ texts: textsOf('unsent.'), drafts, memberId, ...stores });
  unsent.follow(messages);
  return { texts, drafts, unsent };
}
