/*
 * Lays out the basic and the advanced tools as two sections of rows, with a banner for agents that
 * still use the default set. The agent's archive and the controller's running changes are merged
 * into one set of enabled ids, from which the rows of both sections are drawn. Taps are passed up
 * with their group; nothing is changed here.
 */
import { useState } from 'react';
import { useValue } from '../../../core/use_value';
import type { AgentArchiveView } from '../../../protocol/agent_archive';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { DividedRows } from '../../../widgets/rows/divided_rows';
import { SectionFrame } from '../archive/sections/section_frame';
import { type AgentToolGroup, advancedTools, basicTools } from './agent_tool_groups';
import { type AgentToolsController, enabledTools } from './agent_tools_controller';
import { ToolRow } from './tool_row';
import styles from './tool_switches.module.css';

export function ToolSwitches({
  agent,
  controller,
  onToggle,
}: {
  agent: AgentArchiveView;
  controller: Pick<AgentToolsController, 'changes' | 'slow'>;
  onToggle: (group: AgentToolGroup) => void;
}) {
  const changes = useValue(controller.changes);
  const slow = useValue(controller.slow);
  const enabled = enabledTools(agent, changes);
  const busyNoteOf = ({ id }: AgentToolGroup) => {
    // A change can cover several ids, and the last one that names this tool decides the words: if
    // an entry with `on: true` is followed by one with `on: false`, the note says it is being
    // turned off.
    const change = changes.findLast(({ ids }) => ids.includes(id));
    return change && (change.on ? '正在开启…' : '正在关闭…');
  };
  // Only a missing list means the default set; an empty one is a choice of its own.
  const isDefault = agent.allowedTools === undefined;
  // State keeps the value of the first render, so the banner's room outlives the switch away from
  // the default. An agent that starts with its own list gets no banner as long as this stays
  // mounted.
  const [wasDefault] = useState(isDefault);
  const rows = (groups: readonly AgentToolGroup[]) => (
    <DividedRows>
      {groups.map((group) => (
        <ToolRow
          key={group.id}
          group={group}
          enabled={enabled}
          busyNote={slow ? busyNoteOf(group) : undefined}
          onToggle={() => onToggle(group)}
        />
      ))}
    </DividedRows>
  );
  return (
    <>
      {wasDefault && (
        // Its room stays: the first switch would move the next one away from the finger.
        <div
          className={styles.banner}
          data-testid="tools-banner"
          data-gone={!isDefault || undefined}
        >
          <span className={styles.info}>
            <KelvoLineIcon kind="alert" size={18} />
          </span>
          当前使用默认工具套装；任一开关改动后将固化为该 Agent 的专属配置。
        </div>
      )}
      <p className={styles.note}>开关即时保存并热更新；对进行中的会话，将在当前轮次结束后生效。</p>
      <SectionFrame title="基础工具" count={`${basicTools.length} 项`}>
        {rows(basicTools)}
      </SectionFrame>
      <SectionFrame
        title="进阶工具"
        count={`${advancedTools.length} 项`}
        footer="开启需二次确认；仅 Agent 管理默认关闭。"
      >
        {rows(advancedTools)}
      </SectionFrame>
      <p className={`${styles.note} ${styles.end}`}>
        平台通讯工具（发消息 / 发文件 / 查询组织）为内置能力，恒定可用；记忆是 Agent
        的内生能力，不受工具白名单管辖。工具配置仅所属人可见可改。
      </p>
    </>
  );
}
