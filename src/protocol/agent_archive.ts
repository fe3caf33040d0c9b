import {
  flag,
  inline,
  integer,
  nested,
  optionalFlag,
  optionalText,
  type RecordOf,
  reads,
  record,
  text,
} from '../core/record';
import { asMap, asStringList, asText, type JsonMap } from '../core/wire_json';
import * as AgentThinkingLevels from './agent_thinking_levels';
import { AgentModelView } from './model';
import { withoutAbsent } from './request_body';
import { thinkingLevelMapFromJson } from './thinking_caps';

export const AgentOwner = record({
  id: text(),
  account: text(),
  name: text(),
  avatar: optionalText(),
});
export type AgentOwner = RecordOf<typeof AgentOwner>;

/** Everything that its owner can see and set of an agent. */
export const AgentArchiveView = record({
  id: text(),
  account: text(),
  name: text(),
  avatar: optionalText(),
  prompt: text(),
  status: text('active'),
  /** One of the levels of `AgentThinkingLevels`. */
  thinkingLevel: reads((value) => {
    const level = asText(value);
    return level !== undefined && AgentThinkingLevels.isLevel(level) ? level : 'off';
  }),
  modelReasoning: optionalFlag(),
  modelThinkingLevelMap: reads(thinkingLevelMapFromJson),
  /** Absent when the agent may use every tool. */
  allowedTools: reads<readonly string[] | undefined>((_, agent) =>
    asStringList(asMap(agent.toolPolicy)?.allowedTools),
  ),
  /** "self" when the agent's host manages its tools. */
  toolManaged: optionalText(),
  hostingEnabled: flag(true),
  projectManage: optionalFlag(),
  hostDeviceId: optionalText(),
  hostDeviceName: optionalText(),
  hostDeviceOnline: optionalFlag(),
  builtinRole: optionalText(),
  /** The member's direct chat with the agent. */
  dmChannelId: optionalText(),
  owner: nested(AgentOwner),
  createdAt: integer(),
  model: inline(AgentModelView),
});
export type AgentArchiveView = RecordOf<typeof AgentArchiveView>;

export function isOwnedBy(agent: AgentArchiveView, userId: string | undefined): boolean {
  return !!userId && agent.owner.id === userId;
}

/** The agent's host manages the tools: they cannot be chosen here. */
export function toolSelfManaged(agent: AgentArchiveView): boolean {
  return agent.toolManaged === 'self';
}

export function supportedThinkingLevels(agent: AgentArchiveView): readonly string[] {
  return AgentThinkingLevels.supported(agent.modelReasoning, agent.modelThinkingLevelMap);
}

/** Changes of an agent: what is not given stays; an empty text or list is a value. */
export interface AgentPatch {
  readonly name?: string;
  readonly avatar?: string;
  readonly prompt?: string;
  readonly modelRef?: string;
  readonly thinkingLevel?: string;
  readonly allowedTools?: readonly string[];
  readonly hostingEnabled?: boolean;
  readonly projectManage?: boolean;
  readonly hostDeviceId?: string;
}

/** Empty when there is nothing to change. */
export function agentPatchBody({ allowedTools, ...changes }: AgentPatch): JsonMap {
  return withoutAbsent({ ...changes, toolPolicy: allowedTools && { allowedTools } });
}
