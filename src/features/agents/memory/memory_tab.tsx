/*
 * Shows an agent's memories grouped by day, under a filter for whom they are about. The controller
 * holds both the choice and the list on display; the entries of that list are cut into days, and
 * each day renders its rows. Deletions come back through the controller's deleted set, on which
 * either a row or its whole day collapses.
 */
import { useState } from 'react';
import { ValueNotifier } from '../../../core/notifier';
import { useToday } from '../../../core/use_today';
import { useRead, useValue } from '../../../core/use_value';
import { RowCollapse } from '../../../motion/list/row_collapse';
import { StaleDim } from '../../../motion/stale_dim';
import type { MemoryEntryView } from '../../../protocol/memory';
import { KelvoGroupSection } from '../../../widgets/rows/group_section';
import { AboutFilter } from './about_filter';
import type { AgentMemoryController, MemoriesAbout } from './agent_memory_controller';
import { type MemoryDay, memoryDaysOf } from './memory_days';
import { MemoryPane } from './memory_pane';
import { type MemoryList, MemoryRow } from './memory_row';

const nothingYet = {
  icon: 'brainArc',
  title: '记忆还是一张白纸',
  text: '记忆由 Agent 在工作中自动沉淀（记住关于人、领域事实、做事方法等），这里会逐步充实起来。',
} as const;
const nothingAbout = { icon: 'brainArc', title: '关于 TA 的记忆还没有' } as const;

/** What the agent remembers, by day; the member can choose whom it is about, and delete single things. */
export function MemoryTab({ controller }: { controller: AgentMemoryController }) {
  // Its about is the key of the pane below, so another person's list starts with fresh local
  // state, such as which row is open.
  const shown = useValue(controller.shown);
  // This is the choice, while shown is the list on display. As long as they differ, the previous
  // list remains and is marked stale.
  const about = useValue(controller.about);
  return (
    <>
      <AboutFilter controller={controller} />
      <StaleDim stale={about !== shown.about}>
        <MemoryPane
          key={shown.about}
          tab="memory"
          pages={shown.pages}
          empty={shown.about ? nothingAbout : nothingYet}
        >
          <Days controller={controller} shown={shown} />
        </MemoryPane>
      </StaleDim>
    </>
  );
}

function Days({
  controller,
  shown: { pages },
}: {
  controller: AgentMemoryController;
  shown: MemoriesAbout;
}) {
  const entries = useRead(pages, (pages) => pages.items);
  // Kept in state only for its stable identity: opening a row changes the notifier's value and
  // does not render the days.
  const [openRow] = useState(() => new ValueNotifier<string | undefined>(undefined));
  const list = { controller, pages, openRow };
  return useDays(entries).map((day) => <Day key={day.label} day={day} list={list} />);
}

function useDays(entries: readonly MemoryEntryView[]): readonly MemoryDay[] {
  const today = useToday();
  const [last, setLast] = useState(() => ({ entries, today, days: memoryDaysOf(entries, today) }));
  // Comparing by identity is enough, because MemoryPages replaces its array at each change and
  // never alters it in place.
  if (last.entries === entries && last.today === today) return last.days;
  // With last.days passed in, unchanged days keep their objects. If a page adds five memories of a
  // third day to two days already there, only the third is a new object.
  const days = memoryDaysOf(entries, today, last.days);
  // Set during the render, so React renders again at once; the check above then matches and ends
  // it.
  setLast({ entries, today, days });
  return days;
}

/** With its last memory the whole day leaves. */
function Day({ day: { label, entries }, list }: { day: MemoryDay; list: MemoryList }) {
  const { deleted } = list.controller;
  const [first] = entries;
  // Set only when the day has a single memory. With two, the first to be deleted collapses as a
  // row, and after its removal the other one counts as the last.
  const last = entries.length === 1 ? first?.id : undefined;
  const isLeaving = useRead(deleted, (deleted) => last !== undefined && deleted.value.has(last));
  return (
    <RowCollapse leaving={isLeaving} onGone={() => last && list.pages.remove(last)}>
      <KelvoGroupSection title={label}>
        {entries.map((entry) => (
          <MemoryRow
            key={entry.id}
            entry={entry}
            list={list}
            divided={entry !== first}
            leavesAlone={last === undefined}
          />
        ))}
      </KelvoGroupSection>
    </RowCollapse>
  );
}
