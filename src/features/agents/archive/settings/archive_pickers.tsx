/*
 * Turns devices and thinking levels into the contents of option sheets, and words the question
 * asked before a move to another host. It is plain data: nothing here opens a sheet or changes an
 * agent. Each option carries the value that the caller gets back, for a host the whole device
 * rather than its id.
 */
import { formatDateTime } from '../../../../core/time_stamp_util';
import * as AgentThinkingLevels from '../../../../protocol/agent_thinking_levels';
import type { DeviceView } from '../../../../protocol/device';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import type { ConfirmText } from '../../../../widgets/overlays/confirm_alert';
import { deviceLabel } from '../agent_archive_controller';
import type { OptionSheet } from './option_sheet';

/** The devices that the agent can run on. */
export function hostOptions(
  devices: readonly DeviceView[],
  current: string | undefined,
): OptionSheet<DeviceView> {
  // With `current` undefined no device matches, so none is marked. An offline device is dimmed but
  // can still be chosen, as the lead says; its subtitle then tells when it was last active.
  return {
    title: '宿主设备',
    lead: 'Agent 运行在宿主设备上；设备离线时它也离线。选离线设备将在其上线后生效。',
    items: devices.map((device) => ({
      value: device,
      title: deviceLabel(device),
      subtitle: device.online ? '在线' : `离线 · 最近活跃 ${formatDateTime(device.lastSeenAt)}`,
      dot: device.online ? 'on' : 'off',
      icon: <KelvoLineIcon kind="device" size={20} />,
      selected: device.deviceId === current,
      selectedBadge: '当前宿主',
      dimmed: !device.online,
    })),
  };
}

/**
 * `levels` decides what is offered and in which order; the table of known levels only adds
 * descriptions. A level that the table lacks gets no subtitle and can be chosen all the same.
 */
export function thinkingOptions(levels: readonly string[], current: string): OptionSheet<string> {
  return {
    title: '思考等级',
    foot: '仅对思考模型生效；等级越高思考越深、响应越慢。可选的档随模型变化。mistral-conversations 协议下多数模型仅区分开/关，不分档。',
    items: levels.map((level) => ({
      value: level,
      title: AgentThinkingLevels.thinkName(level),
      note: level,
      subtitle: AgentThinkingLevels.thinkingLevels.find((known) => known.level === level)
        ?.description,
      selected: level === current,
    })),
  };
}

/** A change of the host leaves the agent's memory behind. */
export function rehostQuestion(agentName: string, device: DeviceView): ConfirmText {
  // Both the agent and the new device are named in the title, so the member can check the pair
  // before agreeing.
  return {
    title: `把「${agentName}」的宿主改绑到「${deviceLabel(device)}」？`,
    message:
      '新设备上是全新大脑：工作记忆与长期记忆不随行。原设备上的数据会保留，改回绑定后可恢复。',
    confirmLabel: '改绑',
  };
}
