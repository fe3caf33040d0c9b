/*
 * Opens a sheet for each of two filters, waits for the value it is popped with, and hands that to
 * `search.narrow`. Both sheets start from the filter in force when they open. They differ when
 * closed without a pick: the day stays as it was, while the sender is taken away.
 */
import type { ChannelMemberLite } from '../../../protocol/channel_member';
import { useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import type { ChatSearch } from '../model/chat_search';
import { FilterSheet } from './filter_sheet';
import { MemberPicker } from './member_picker';
import { MonthCalendar } from './month_calendar';

/** Asks for a sender or a day, beside the button on tablets. */
export function useFilterSheets(search: ChatSearch, channelId: string, inPane: boolean) {
  const overlays = useOverlays();
  const optionsAt = (anchor: DOMRect) =>
    ({ preferPopover: inPane, anchor, glassKind: 'thick' }) as const;

  const pickDay = async (anchor: DOMRect) => {
    // Read when the sheet opens and not watched: the calendar keeps marking this day until it
    // closes.
    const { day: chosen } = search.filters.value;
    const day = await overlays.showSheet<Date>(
      (page, isPopover) => (
        <FilterSheet title="日期" isPopover={isPopover} onClose={() => page.pop()}>
          <MonthCalendar today={new Date()} chosen={chosen} onPick={(picked) => page.pop(picked)} />
        </FilterSheet>
      ),
      optionsAt(anchor),
    );
    // Closing pops the page without a value, so `day` is undefined and no search is run.
    if (day) search.narrow({ day });
  };

  const pickSender = async (anchor: DOMRect) => {
    // Also what the answer is compared with after the wait, so picking the same member again does
    // not search anew.
    const { sender: chosen } = search.filters.value;
    const sender = await overlays.showSheet<ChannelMemberLite>(
      (page, isPopover) => (
        <FilterSheet title="成员" isPopover={isPopover} onClose={() => page.pop()}>
          <MemberPicker
            channelId={channelId}
            chosenId={chosen?.id}
            onPick={(member) => page.pop(member)}
          />
        </FilterSheet>
      ),
      optionsAt(anchor),
    );
    // Whoever leaves without a choice has chosen everybody. Where that is nothing new, the results stay as they are.
    if (sender?.id !== chosen?.id) search.narrow({ sender });
  };

  // The wrappers drop the promises, so callers get plain handlers with nothing to await.
  return {
    pickDay: (anchor: DOMRect) => void pickDay(anchor),
    pickSender: (anchor: DOMRect) => void pickSender(anchor),
  };
}
