/*
 * Draws the row that deletes an agent and runs the deletion behind it. A tap must pass its gates
 * in order: no deletion under way, consent in the danger dialog, and the section still shown. Only
 * then does the controller delete; a toast tells the outcome, and success refreshes the member's
 * agents and calls onDeleted.
 */
import { useIsShown } from '../../../../core/use_is_shown';
import { useProvider } from '../../../../core/use_provider';
import { useValue } from '../../../../core/use_value';
import * as DataProviders from '../../../../data/data_providers';
import { KelvoSpinLoader } from '../../../../widgets/loaders/spin_loader';
import { useOverlays } from '../../../../widgets/overlays/kelvo_overlays';
import { KelvoGroupSection } from '../../../../widgets/rows/group_section';
import { KelvoPressableRow } from '../../../../widgets/rows/pressable_row';
import type { AgentArchiveSectionsController } from '../agent_archive_sections_controller';
import { deleteTitle } from '../archive_texts';
import { useOutcomeToast } from '../use_outcome_toast';
import styles from './section_rows.module.css';

const consequences =
  '删除后：它与所有人的好友关系解除、退出全部群聊、相关会话消失；它没做完的项目任务会被取消，挂在这些任务下面的子任务也会一起取消；它负责协调的 Mission 也会被取消，其他同事在这些 Mission 里正在做的任务会一起中止；历史聊天记录保留但无法再对话。此操作不可撤销。';

export function DeleteSection({
  sections,
  name,
  onDeleted,
}: {
  sections: AgentArchiveSectionsController;
  name: string;
  onDeleted: () => void;
}) {
  const { deleting } = sections;
  const slow = useValue(deleting);
  const overlays = useOverlays();
  const tell = useOutcomeToast();
  const isShown = useIsShown();
  const resync = useProvider(DataProviders.resyncCoordinator);
  const remove = async () => {
    // Asked at the moment of the tap, so a tap during a deletion opens no further dialog. The
    // value read for `slow` drives only the spinner.
    if (deleting.busy) return;
    const agreed = await overlays.confirmDanger({
      title: deleteTitle(name),
      message: consequences,
      confirmLabel: '删除',
    });
    if (!agreed || !isShown()) return;
    const outcome = await sections.deleteAgent();
    tell(outcome);
    if (!outcome || outcome.failed) return;
    // Not awaited, so onDeleted need not wait for the refresh. It runs even when the section has
    // gone, since the agent is deleted all the same; only onDeleted depends on the section being
    // shown.
    void resync.refreshMyAgents();
    if (isShown()) onDeleted();
  };
  return (
    <KelvoGroupSection footer="删除后好友关系解除、退出全部群聊、相关会话消失；历史记录保留但无法再对话。不可撤销。">
      <KelvoPressableRow aria-label="删除 Agent…" onClick={() => void remove()}>
        <span className={styles.delete}>
          {slow ? <KelvoSpinLoader size={16} stillOnReduce /> : '删除 Agent…'}
        </span>
      </KelvoPressableRow>
    </KelvoGroupSection>
  );
}
