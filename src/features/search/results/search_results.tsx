/*
 * Shows what the state of a search calls for: a loader, a failure with a retry, results from
 * everywhere or those of one chat. The kind of the findings picks one view, and all of them sit in
 * the same scrolling element. That element is handed on to the list of one chat, which loads more
 * by its position, and it is sent back to the top when new results replace the old.
 */
import { useLayoutEffect, useRef } from 'react';
import { useValue } from '../../../core/use_value';
import { StaleDim } from '../../../motion/stale_dim';
import { useChanges } from '../../../motion/use_changes';
import type { ProfileRequest } from '../../profile/open';
import type { ChatSearch, SearchFindings } from '../model/chat_search';
import type { SearchHit } from '../open';
import { ChatResults } from './chat_results';
import { GlobalResults } from './global_results';
import { SearchFailed, Waiting } from './result_states';
import styles from './search_results.module.css';

/** What a search has found, or what became of it. Older results are dimmed while newer ones are awaited. */
export function SearchResults({
  search,
  onOpen,
  openProfile,
}: {
  search: ChatSearch;
  onOpen: (hit: SearchHit) => void;
  openProfile: (profile: ProfileRequest) => void;
}) {
  const findings = useValue(search.findings);
  // Serves as the key of `Waiting`: when it changes, the loader is mounted anew and its arrival
  // starts over.
  const waits = useChanges(findings);
  const scroller = useRef<HTMLDivElement>(null);
  useStartOfNewResults(scroller, findings);
  return (
    <StaleDim stale={useValue(search.refreshing)} className={styles.area}>
      <div ref={scroller} className={styles.scroller}>
        {findings.kind === 'waiting' && <Waiting key={waits} />}
        {findings.kind === 'failed' && <SearchFailed onRetry={() => search.run()} />}
        {findings.kind === 'everywhere' && (
          <GlobalResults findings={findings} onOpen={onOpen} openProfile={openProfile} />
        )}
        {findings.kind === 'inChat' && (
          <ChatResults search={search} findings={findings} scroller={scroller} onOpen={onOpen} />
        )}
      </div>
    </StaleDim>
  );
}

/** Another search begins at its best hit, wherever the member had scrolled to in the one before. */
function useStartOfNewResults(
  scroller: { readonly current: HTMLElement | null },
  findings: SearchFindings,
): void {
  // The object whose identity stands for one search. In a chat it is the filters, not the
  // findings, so findings that bring further hits under the same filters object leave the position
  // alone. While waiting or after a failure there is none, and nothing is scrolled.
  const found =
    findings.kind === 'inChat'
      ? findings.filters
      : findings.kind === 'everywhere'
        ? findings.result
        : undefined;
  // A layout effect runs before the browser paints, so new results are not seen at the old
  // position first. `instant` overrules any smooth scrolling set in the styles.
  useLayoutEffect(() => {
    if (found) scroller.current?.scrollTo({ top: 0, behavior: 'instant' });
  }, [scroller, found]);
}
