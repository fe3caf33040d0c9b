/*
 * Shows grouped rows in their variants, from plain values to switches, disabled and destructive
 * rows, followed by two list tails. Just two flags are live, one for the switch and one shared by
 * the tails; the other clicks lead nowhere.
 */
import { useState } from 'react';
import { KelvoGroupRow } from '../../widgets/rows/group_row';
import { KelvoGroupSection } from '../../widgets/rows/group_section';
import { KelvoListTail } from '../../widgets/rows/list_tail';
import styles from './rows.module.css';

/**
 * Gives a row a click handler without an effect, so that it differs from the long-named row, which
 * has none.
 */
const idle = () => undefined;

function Demo() {
  // The switch row is busy exactly while this is false, so turning it off shows the busy look as
  // well.
  const [on, setOn] = useState(true);
  // Read by the first tail only. Retrying on the second, which is permanently failed, sets it to
  // true and makes the first fail too; retrying on the first sets it back to false.
  const [failed, setFailed] = useState(false);
  return (
    <div className={styles.page}>
      <KelvoGroupSection title="设置" titleTrailing="3 / 12" footer="脚注说明这一组是做什么的。">
        <KelvoGroupRow
          icon={{ kind: 'brain', background: 'var(--accent)' }}
          title="模型管理"
          chevron
          onClick={idle}
        />
        <KelvoGroupRow
          icon={{ kind: 'gauge', background: 'var(--accent)' }}
          title="自动压缩"
          value="80%"
          chevron
          topDivider
          onClick={idle}
        />
        <KelvoGroupRow
          title="通知"
          subtitle="只在提到我的时候"
          switchValue={on}
          switchBusy={!on}
          topDivider
          onClick={() => setOn(!on)}
        />
        <KelvoGroupRow
          title="名称很长的一行设置项目"
          value="一个也很长的值，长到放不下，需要省略"
          detail="更新于昨天"
          detailDot
          topDivider
        />
        <KelvoGroupRow title="公告" value="未设置" valueMuted chevron topDivider onClick={idle} />
        <KelvoGroupRow title="不可用" chevron enabled={false} topDivider onClick={idle} />
        <KelvoGroupRow
          icon={{ kind: 'shield', background: 'var(--warning)' }}
          title="已选中"
          subtitle="平板上"
          value="打开"
          chevron
          selected
          topDivider
          onClick={idle}
        />
      </KelvoGroupSection>
      <KelvoGroupSection>
        <KelvoGroupRow title="退出登录" destructive onClick={idle} />
      </KelvoGroupSection>
      <KelvoListTail failed={failed} onRetry={() => setFailed(false)} />
      <KelvoListTail failed onRetry={() => setFailed(true)} />
    </div>
  );
}

export default { title: 'Grouped rows', Demo };
