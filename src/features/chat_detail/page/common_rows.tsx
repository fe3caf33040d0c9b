import { useRef } from 'react';
import { KelvoGroupRow } from '../../../widgets/rows/group_row';
import { KelvoGroupSection } from '../../../widgets/rows/group_section';
import type { ChatLimit } from '../model/chat_detail_rules';
import * as ChatDetailRules from '../model/chat_detail_rules';
import type { ChatDetailVm } from '../model/chat_detail_vms';

export function SearchRow({
  notice,
  topDivider,
  onSearch,
}: {
  notice: ChatLimit;
  topDivider?: boolean;
  onSearch: () => void;
}) {
  return (
    <KelvoGroupRow
      title="查找聊天记录"
      chevron
      topDivider={topDivider}
      enabled={ChatDetailRules.rowEnabled(notice, 'search')}
      onClick={onSearch}
    />
  );
}

/** Has an agent begin the conversation anew; only where one would. */
export function ResetSection({
  vm: { canReset, notice },
  onReset,
}: {
  vm: ChatDetailVm;
  onReset: (anchor: DOMRect) => void;
}) {
  const row = useRef<HTMLDivElement>(null);
  if (!canReset) return null;
  return (
    <KelvoGroupSection>
      <div ref={row}>
        <KelvoGroupRow
          title="重建会话"
          chevron
          enabled={ChatDetailRules.rowEnabled(notice, 'reset')}
          onClick={() => {
            if (row.current) onReset(row.current.getBoundingClientRect());
          }}
        />
      </div>
    </KelvoGroupSection>
  );
}
