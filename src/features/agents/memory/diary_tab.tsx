/*
 * Shows the diary list of the controller as rows in one group, with the pane around them taking
 * care of loading, failure and emptiness. Mounting the tab asks for the first page; later pages
 * are asked for by the pane's tail.
 */
import { useEffect } from 'react';
import { formatDateTime } from '../../../core/time_stamp_util';
import { useRead } from '../../../core/use_value';
import type { MemoryDiaryEntryView } from '../../../protocol/memory';
import type { KelvoLineIconKind } from '../../../widgets/icons/line_icon';
import { DividedRows } from '../../../widgets/rows/divided_rows';
import { KelvoGroupSection } from '../../../widgets/rows/group_section';
import styles from './diary_tab.module.css';
import type { MemoryPages } from './memory_pages';
import { MemoryPane } from './memory_pane';
import { MemoryText } from './memory_text';

/**
 * Has no full stop, because the empty state carries the sentence on after a comma while the
 * paragraph above the rows ends it.
 */
const about = '治理记录是 Agent 在空闲或夜间自动整理记忆时留下的策展日记';

/** What the agent noted when it tidied its memory up. */
export function DiaryTab({ diary }: { diary: MemoryPages<MemoryDiaryEntryView> }) {
  const entries = useRead(diary, (diary) => diary.items);
  // load() does nothing while a request runs or once the list has ended, so a repeated effect does
  // no harm. The void keeps the promise from being returned as a cleanup.
  useEffect(() => void diary.load(), [diary]);
  return (
    <MemoryPane
      tab="diary"
      pages={diary}
      empty={{
        icon: 'sparkles',
        title: '暂无治理记录',
        text: `${about}，随它工作逐步产生。`,
      }}
    >
      <p className={styles.about}>{about}。</p>
      <KelvoGroupSection>
        <DividedRows>
          {entries.map((entry) => (
            <DiaryRow key={diary.keyOf(entry)} entry={entry} />
          ))}
        </DividedRows>
      </KelvoGroupSection>
    </MemoryPane>
  );
}

const triggers: Readonly<Record<string, { label: string; icon: KelvoLineIconKind }>> = {
  idle: { label: '空闲整理', icon: 'clock' },
  nightly: { label: '夜间整理', icon: 'moon' },
  catchup: { label: '补跑', icon: 'retry' },
  manual: { label: '手动', icon: 'hand' },
};

function DiaryRow({ entry: { at, trigger, text } }: { entry: MemoryDiaryEntryView }) {
  // A trigger that the table lacks is shown by its raw name with the sparkles icon, so a host may
  // send new ones.
  const { label, icon } = triggers[trigger] ?? { label: trigger, icon: 'sparkles' };
  return <MemoryText icon={icon} text={text} label={label} details={formatDateTime(at)} />;
}
