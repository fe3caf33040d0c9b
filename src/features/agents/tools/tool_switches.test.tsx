/*
 * Renders the switches in a browser and measures where one row stands before and after the agent
 * leaves the default tool set.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { ValueNotifier } from '../../../core/notifier';
import { BusyGrace } from '../../../motion/busy_grace';
import { AgentArchiveView } from '../../../protocol/agent_archive';
import type { ToolChange } from './agent_tools_controller';
import { ToolSwitches } from './tool_switches';

test('no tool moves away from the finger when the first one is switched', async () => {
  const changes = new ValueNotifier<readonly ToolChange[]>([]);
  const controller = { changes, slow: new BusyGrace() };
  const switches = (toolPolicy?: object) => (
    <ToolSwitches
      agent={AgentArchiveView.fromJson({ id: 'agent', toolPolicy })}
      controller={controller}
      onToggle={() => {}}
    />
  );
  // `rerender` keeps the component's state, and with it the room of the banner; a second `render`
  // would start without one.
  const { getByTestId, rerender } = await render(switches());
  const hint = getByTestId('tools-banner');
  const place = () => getByTestId('tool-edit').element().getBoundingClientRect().top;
  const before = place();
  await rerender(switches({ allowedTools: ['edit'] }));
  // Waiting for the banner to vanish makes sure the second measurement sees the new policy.
  await expect.element(hint).not.toBeVisible();
  expect(place()).toBe(before);
});
