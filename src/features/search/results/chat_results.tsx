/*
 * Renders the hits of a search inside one chat as rows and asks the search for more as the end of
 * the list comes near. The element that scrolls belongs to the caller: the hook measures it after
 * a change of the hits and on scroll events. The key of a hit serves twice, as the React key and
 * to look up in `fresh` whether its row arrives with a motion. Pictures and files show their
 * media, other messages the snippet with the keyword marked.
 */
import { type RefObject, useEffect, useEffectEvent } from 'react';
import { stripMarkdown } from '../../../core/strip_markdown';
import { useValue } from '../../../core/use_value';
import { ArriveFade } from '../../../motion/arrive_fade';
import type { MsgHit } from '../../../protocol/search';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import { type ChatSearch, keyOfHit, type SearchFindings } from '../model/chat_search';
import type { SearchHit } from '../open';
import styles from './chat_results.module.css';
import { FileMini, ImageThumb } from './hit_media';
import { SenderAvatar } from './result_avatars';
import { ResultRow, Snippet, TitleTime } from './result_row';
import { NothingFound } from './result_states';

/** How near its end the list loads more. */
const reach = 80;

/** The messages that were found in one chat, the newest first. Further ones come as the member scrolls. */
export function ChatResults({
  search,
  findings: { filters, hits, hasMore, fresh },
  scroller,
  onOpen,
}: {
  search: ChatSearch;
  findings: Extract<SearchFindings, { kind: 'inChat' }>;
  scroller: RefObject<HTMLElement | null>;
  onOpen: (hit: SearchHit) => void;
}) {
  // Both hooks stand before the early return for an empty result, because React needs the same
  // hooks in the same order on every render.
  useMoreAtEnd(scroller, search, hits);
  const loadingMore = useValue(search.loadingMore);
  if (hits.length === 0) return <NothingFound>没有找到相关聊天记录</NothingFound>;
  return (
    <>
      {hits.map((hit, index) => {
        const { channelId, channelName, message } = hit;
        const key = keyOfHit(hit);
        return (
          <ArriveFade key={key} arrive={fresh.has(key)} className={styles.hit}>
            <ResultRow
              tall
              divided={index > 0}
              avatar={<SenderAvatar message={message} />}
              onClick={() => onOpen({ channelId, title: channelName, locateMessageId: message.id })}
            >
              <TitleTime title={message.senderName} ts={message.ts} />
              <HitBody hit={hit} keyword={filters.keyword ?? ''} />
            </ResultRow>
          </ArriveFade>
        );
      })}
      {hasMore && (
        <div className={styles.end}>
          {loadingMore && (
            <ArriveFade grace>
              <KelvoSpinLoader size={20} />
            </ArriveFade>
          )}
        </div>
      )}
    </>
  );
}

function HitBody({ hit: { message, snippet }, keyword }: { hit: MsgHit; keyword: string }) {
  const { media, msgType } = message;
  // Without `media` even an image or file message falls through to its snippet.
  if (media && msgType === 'image') return <ImageThumb media={media} />;
  if (media && msgType === 'file') return <FileMini media={media} keyword={keyword} />;
  return <Snippet query={keyword}>{stripMarkdown(snippet)}</Snippet>;
}

/** Also when the hits so far do not fill the screen: then there is nothing to scroll. */
function useMoreAtEnd(
  scroller: RefObject<HTMLElement | null>,
  search: ChatSearch,
  hits: readonly MsgHit[],
): void {
  // An effect event reads the latest `search` and `scroller` without being a dependency, so the
  // listener below stays attached when `search` changes.
  const check = useEffectEvent(() => {
    const list = scroller.current;
    // With a height of 1000, a view of 600 and a scroll position of 320, exactly 80 remain and
    // nothing is loaded; at 321 it is 79 and more is asked for. A list that does not overflow
    // leaves 0 and also loads.
    if (!list || list.scrollHeight - list.clientHeight - list.scrollTop >= reach) return;
    void search.more();
  });
  // Runs again for each new `hits` array, so a page that still leaves the end within reach leads
  // to the next one. An empty result asks for nothing.
  useEffect(() => {
    if (hits.length > 0) check();
  }, [hits]);
  useEffect(() => {
    // The element is kept in a variable so that the cleanup takes the listener off the same one,
    // even if the ref has changed by then.
    const list = scroller.current;
    const onScroll = () => check();
    list?.addEventListener('scroll', onScroll, { passive: true });
    return () => list?.removeEventListener('scroll', onScroll);
  }, [scroller]);
}
