/*
 * Puts one search on screen: `useSearch` makes the ChatSearch, a SearchField ties it to the input,
 * and the bar, the filters and the results share them. The `scopeChannelId` prop tells where the
 * search began, `search.scope` where it stands now. Results report a chosen hit through `onOpen`,
 * and closing is left to `onClose`. The content is the same in a pane and on a page of its own;
 * the frame, the leading pad and what `inPane` tells the filters differ.
 */
import { type CSSProperties, useEffect, useEffectEvent, useState } from 'react';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useRead, useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { FoldReveal } from '../../../motion/fold';
import { DuoSafeArea } from '../../../widgets/duo/duo_safe_area';
import { useDuoTopBar, useTellTopBar } from '../../../widgets/duo/duo_top_bar';
import { DuoTopBarMotion } from '../../../widgets/duo/duo_top_bar_motion';
import { useOverlayHost } from '../../../widgets/overlays/overlay_context';
import unseen from '../../../widgets/unseen.module.css';
import { useOpenProfile } from '../../profile/open';
import { FilterBar } from '../filters/filter_bar';
import { ChatSearch } from '../model/chat_search';
import { SearchField } from '../model/search_field';
import type { ChatSearchProps } from '../open';
import { SearchResults } from '../results/search_results';
import styles from './chat_search_page.module.css';
import { SearchBar } from './search_bar';

const edge = { pane: 20, page: 16 };

/** Finds people, chats and messages; or messages in one chat, until the member widens the search. */
export function ChatSearchPage({
  scopeChannelId,
  inPane = false,
  onClose,
  onOpen,
  onQueryChanged,
}: ChatSearchProps) {
  const search = useSearch(scopeChannelId, onQueryChanged);
  // Made in the state initializer, so the field and its `attach` stay the same through all renders
  // of the page.
  const [field] = useState(() => new SearchField(search));
  // Goes false when the member leaves the chat, while the prop keeps its value. That is why the
  // filter bar can fold away with its channel id still at hand.
  const isScoped = useValue(search.scope) !== undefined;
  const bar = useDuoTopBar({
    barHeight: 52,
    minTitleWidth: 72,
    leadPad: inPane ? edge.pane : edge.page,
    trailWidth: 50,
    trailTitleGap: 4,
    normalRightPad: 8,
  });
  useTellTopBar(bar);
  const openProfile = useOpenProfile();

  const { metrics } = useOverlayHost();
  // The keyboard covers the bottom padding too, so the larger of the two counts, not their sum. A
  // keyboard of 300 over a padding of 34 gives 300, and `--list-bottom` becomes 324px.
  const covered = useRead(metrics, (metrics) => {
    const { keyboard, viewPadding } = metrics.value;
    return Math.max(keyboard, viewPadding.bottom);
  });
  const measures = { '--top': `${bar.contentTop}px`, '--list-bottom': `${covered + 24}px` };
  const content = (
    <div className={styles.content} style={measures as CSSProperties}>
      <h1 className={unseen.unseen}>搜索</h1>
      {scopeChannelId !== undefined && (
        <FoldReveal open={isScoped} dropWhenClosed className={styles.filters}>
          <FilterBar search={search} channelId={scopeChannelId} inPane={inPane} />
        </FoldReveal>
      )}
      <div className={styles.results} onPointerDown={() => field.blur()}>
        <SearchResults
          search={search}
          onOpen={onOpen}
          openProfile={(profile) => {
            // A press by key brings no pointer down, so the handler around the results would not
            // have blurred the field.
            field.blur();
            void openProfile(profile);
          }}
        />
      </div>
      <DuoTopBarMotion layout={bar}>
        <SearchBar search={search} field={field} onClose={onClose} />
      </DuoTopBarMotion>
    </div>
  );
  if (inPane) return <div className={`${styles.page} ${styles.pane}`}>{content}</div>;
  return <DuoSafeArea className={styles.page}>{content}</DuoSafeArea>;
}

/**
 * Gathers what a ChatSearch needs, starts loading the contacts beside it, and passes changes of
 * the query on to the page's owner.
 */
function useSearch(
  scopeChannelId: string | undefined,
  onQueryChanged: ((query: string) => void) | undefined,
): ChatSearch {
  const calls = useProvider(DataProviders.restClient);
  const auth = useProvider(DataProviders.authStore);
  const contacts = useProvider(DataProviders.contactsRepository);
  // A function, not a value: a search everywhere asks for the id when it starts, so a change of
  // member counts from the next search on.
  const memberId = () => auth.value.memberId;
  const search = useOwned(() => new ChatSearch({ calls, memberId, scopeChannelId }));
  useEffect(() => {
    // They name people better; the search does without.
    contacts.ensureLoaded().catch(() => {});
  }, [contacts]);
  // Sees the latest `onQueryChanged` at each call, so a new callback from the parent does not
  // renew the subscription below.
  const tell = useEffectEvent((query: string) => onQueryChanged?.(query));
  // What `listen` returns is handed to React as the effect's cleanup.
  useEffect(() => search.query.listen((query) => tell(query)), [search]);
  return search;
}
