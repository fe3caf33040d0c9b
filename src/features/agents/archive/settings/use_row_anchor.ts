import { type RefObject, useRef } from 'react';
import type { AgentArchiveView } from '../../../../protocol/agent_archive';
import { useOverlayFrame } from '../../../../widgets/overlays/overlay_frame';
import type { AgentArchiveController } from '../agent_archive_controller';

export interface SettingProps {
  controller: AgentArchiveController;
  agent: AgentArchiveView;
}

/** Where the choice for a row opens: on tablets beside it. */
export function useRowAnchor(): {
  row: RefObject<HTMLDivElement | null>;
  anchor: () => DOMRect | undefined;
} {
  const row = useRef<HTMLDivElement>(null);
  const { pad } = useOverlayFrame();
  return { row, anchor: () => (pad ? row.current?.getBoundingClientRect() : undefined) };
}
