import { useIsShown } from '../../../../core/use_is_shown';
import { useValue } from '../../../../core/use_value';
import { supportedThinkingLevels } from '../../../../protocol/agent_archive';
import * as AgentThinkingLevels from '../../../../protocol/agent_thinking_levels';
import { KelvoGroupRow } from '../../../../widgets/rows/group_row';
import { useOutcomeToast } from '../use_outcome_toast';
import { thinkingOptions } from './archive_pickers';
import { useOptionSheet } from './option_sheet';
import { SettingValue } from './setting_value';
import { type SettingProps, useRowAnchor } from './use_row_anchor';

/** How much the agent reasons before it answers, and what it really does where its model cannot. */
export function ThinkingRow({ controller, agent, editable }: SettingProps & { editable: boolean }) {
  const pending = useValue(controller.thinking);
  const slow = useValue(controller.thinking.slow);
  const { row, anchor } = useRowAnchor();
  const openOptions = useOptionSheet();
  const tell = useOutcomeToast();
  const isShown = useIsShown();
  const level = pending ?? agent.thinkingLevel;
  const levels = supportedThinkingLevels(agent);
  const choose = async () => {
    if (controller.thinking.running) return;
    const picked = await openOptions(thinkingOptions(levels, agent.thinkingLevel), anchor());
    if (picked !== undefined && isShown()) tell(await controller.setThinking(picked));
  };
  return (
    <div ref={row}>
      <KelvoGroupRow
        title="思考等级"
        subtitle={AgentThinkingLevels.runsAsNote(level, levels)}
        value={
          <SettingValue
            swapKey={level}
            slow={slow}
            value={AgentThinkingLevels.thinkName(level)}
            detail={level}
          />
        }
        topDivider
        chevron={editable}
        onClick={editable ? () => void choose() : undefined}
      />
    </div>
  );
}
