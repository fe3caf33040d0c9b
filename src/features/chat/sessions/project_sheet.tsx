/*
 * Lets the member pick a session of one chat from a list of projects that can be searched and
 * paged. The store gives the current session and its buckets, a search owned by the sheet gives
 * the projects, and sessionRows joins the two. Tail speaks for what is not in the list: loading,
 * failed, nothing found or more to fetch. The rest settles the height, so that the sheet does not
 * jump while rows arrive or a search narrows them.
 */
import { useEffect, useState } from 'react';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useToday } from '../../../core/use_today';
import { useRead } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { plainScope } from '../../../data/messages/timeline';
import type { DmProjectOptionSearch } from '../../../data/projects/dm_project_option_search';
import { ArriveFade } from '../../../motion/arrive_fade';
import { useBusyGrace } from '../../../motion/busy_grace';
import { Pressable } from '../../../motion/pressable';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { type OverlayFrame, useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import { ProjectLaneLoadingRow, ProjectLaneMore } from '../../../widgets/rows/project_lane_more';
import {
  ChatSessionTile,
  ChatSwitchGroup,
  ChatSwitchHead,
  ChatSwitchRow,
} from './chat_switch_views';
import { sessionRows } from './session_rows';
import styles from './switch_sheet.module.css';

/** With the space below it. */
const searchHeight = 44;
/** Some rows, and half of the next one. */
const steadyHeight = 368;

/** The sessions of a direct chat with an agent: the everyday one, and one for each project. */
export function ChatProjectSheetBody({
  channelId,
  peerName,
  popover,
  onPick,
}: {
  channelId: string;
  peerName: string;
  popover: boolean;
  onPick: (scope: string) => void;
}) {
  const store = useProvider(DataProviders.chatSessionStore);
  const session = useRead(store.sessionChanges, () => store.dmSessionOf(channelId));
  const search = useOwned(() => store.optionSearch(channelId));
  const options = useRead(search, (search) => search.found);
  const searchable = useRead(search, (search) => search.searchable);
  const [query, setQuery] = useState('');
  // It stands on its lower edge: as it grows, other rows come under the finger.
  const isSteady = useCameLate(search) && !popover;
  const today = useToday();
  const frame = useOverlayFrame();
  // The empty query asks for the list as it stands without a search; later queries go out from the
  // field. Nothing is waited for, so the sheet draws what is there meanwhile.
  useEffect(() => {
    search.ask('');
    void store.refreshBuckets(channelId);
  }, [search, store, channelId]);
  // Has to stay below the hooks, which React needs in the same order on each render. Without a
  // session nothing is drawn, but the effect above still asks.
  if (!session) return null;
  // Blanks alone are no search, so the everyday session and the current one stay in the list.
  const searching = query.trim() !== '';
  const rows = sessionRows(session, options, { searching, now: new Date(today) });
  const room = roomFor(frame, popover, searchable ? searchHeight : 0);
  // With room for 648 a steady sheet takes 368; with room for 312 it takes 312.
  const height = isSteady ? Math.min(room, steadyHeight) : room;
  return (
    <div className={styles.sheet} data-popover={popover || undefined}>
      {!frame.tight && <ChatSwitchHead title={`${peerName}的会话`} popover={popover} />}
      {searchable && (
        <label className={styles.search}>
          <KelvoLineIcon kind="search" size={17} />
          <input
            type="search"
            enterKeyHint="search"
            placeholder="搜索项目"
            aria-label="搜索项目"
            autoComplete="off"
            data-testid="dm-options-search"
            value={query}
            onChange={({ target }) => {
              setQuery(target.value);
              search.ask(target.value);
            }}
          />
        </label>
      )}
      <div
        className={styles.scroll}
        // However few a search finds, its field stays where the member writes.
        style={searchable || isSteady ? { height } : { maxHeight: height }}
      >
        {rows.length > 0 && (
          <ChatSwitchGroup popover={popover}>
            {rows.map(({ scope, title, subtitle, current, unstarted, unread }) => (
              <ChatSwitchRow
                key={scope}
                leading={
                  <span className={unstarted ? styles.unstarted : undefined}>
                    <ChatSessionTile
                      project={scope === plainScope ? undefined : { id: scope, name: title }}
                    />
                  </span>
                }
                title={title}
                tag={<FailedTag channelId={channelId} scope={scope} />}
                subtitle={subtitle}
                selected={current}
                unread={unread}
                onClick={() => onPick(scope)}
              />
            ))}
          </ChatSwitchGroup>
        )}
        <Tail search={search} searching={searching} />
      </div>
    </div>
  );
}

/** A message that was written there waits to be sent again. */
function FailedTag({ channelId, scope }: { channelId: string; scope: string }) {
  const messages = useProvider(DataProviders.messageRepository);
  const hasFailed = useRead(messages.unsentChanges, () => messages.hasFailed(channelId, scope));
  return hasFailed && <b className={styles.failed}>[发送失败]</b>;
}

/** Whether the member sees the sheet without projects, or did before they came. */
function useCameLate(search: DmProjectOptionSearch): boolean {
  const isWaiting = useRead(
    search,
    ({ settled, searchable, items }) => !settled && !searchable && items.length === 0,
  );
  const hasWaited = useBusyGrace(isWaiting);
  const [cameLate, setCameLate] = useState(false);
  // Runs during render, so the test of cameLate is what stops React from rendering over and over.
  // It is not set back, so a sheet that was seen waiting keeps its steady height once the projects
  // are there.
  if (hasWaited && !cameLate) setCameLate(true);
  // When the answer comes before hasWaited turns true, cameLate stays false and the steady height
  // is dropped again.
  return isWaiting || cameLate;
}

/** What there is to say about the rest of the projects. */
function Tail({ search, searching }: { search: DmProjectOptionSearch; searching: boolean }) {
  const isEmpty = useRead(search, (search) => search.items.length === 0);
  const settled = useRead(search, (search) => search.settled);
  const failed = useRead(search, (search) => search.failed);
  const hasMore = useRead(search, (search) => search.hasMore);
  const paging = useRead(search, (search) => search.paging);
  // The order of the cases counts. An empty list that is not settled shows as loading, whatever
  // failed says. Failure in turn comes before the empty note, so a search that broke off does not
  // claim that nothing matches.
  if (isEmpty && !settled) {
    return (
      <ArriveFade>
        <div data-testid="dm-options-loading">
          <ProjectLaneLoadingRow label="正在载入项目…" />
        </div>
      </ArriveFade>
    );
  }
  if (failed) {
    return (
      <Pressable
        kind="text"
        className={`${styles.note} ${styles.retry}`}
        data-testid="dm-options-fail"
        onClick={() => search.retry()}
      >
        项目没有载入，点此重试
      </Pressable>
    );
  }
  if (isEmpty && searching) return <div className={styles.note}>没有匹配的项目</div>;
  // An empty list without a query ends here too when no more is to come, and gets no note.
  if (!hasMore) return null;
  return (
    <ProjectLaneMore
      label="展开更多项目"
      failText="没有取到更多项目，请检查网络后重试"
      busy={paging}
      onMore={() => search.more()}
      data-testid="dm-options-more"
    />
  );
}

/** The most height that the rows take; the keyboard is open while the member searches. */
function roomFor(frame: OverlayFrame, popover: boolean, searchHeight: number): number {
  const { height, top, bottom, keyboard, compactLandscape, tight } = frame;
  const isLow = compactLandscape && !popover;
  // A tight frame keeps nothing for the head, because the sheet then leaves it out.
  const head = tight ? 0 : isLow ? 50 : 52;
  const room = popover
    ? Math.min(560, height - top - bottom)
    : height - (isLow ? 24 + 31 : top + 10 + 43);
  // In a frame 844 high with top 47, a sheet has 844 - 100 = 744. Less 52 for the head and 44 for
  // the search field, 648 remain, and a keyboard of 336 leaves 312. In low landscape 390 - 55 - 50
  // = 285; a keyboard of 260 and the field would make that -19, hence the floor of 0.
  return Math.max(0, room - head - keyboard - searchHeight);
}
