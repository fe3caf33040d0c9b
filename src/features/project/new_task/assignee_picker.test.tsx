/*
 * Opens the picker from a button in an overlay app with faked providers, and follows a pick from
 * the tap to the resolved promise. `openPicker` sets all of it up and hands back the screen, a
 * mock that receives what the promise resolves with, and the motion driver of the topmost page.
 * The tests then check which of two picks counts, that a tap during the arrival is ignored, and
 * when a pick resolves without a choice.
 */
import { useEffect } from 'react';
import { expect, test, vi } from 'vitest';
import { Emitter } from '../../../core/notifier';
import { override, ProviderContainer } from '../../../core/providers';
import * as DataProviders from '../../../data/data_providers';
import { SteadyReads } from '../../../data/link/steady_reads';
import { ProjectPagedList } from '../../../data/project_paged_list';
import { projectRepository } from '../../../data/projects/project_providers';
import type { MotionDriver } from '../../../motion/motion_driver';
import { useRootStack } from '../../../motion/pages/page_context';
import { ProjectMemberView } from '../../../protocol/project';
import { assigneeLoadFromJson } from '../../../protocol/project_assignee_load';
import { showOverlayApp } from '../../../widgets/overlays/overlay_test_app';
import { projectPeople } from '../people/project_people';
import type { AssigneeQuestion, ProjectAssigneeChoice } from './assignee_list';
import { useProjectAssigneePicker } from './assignee_picker';

/**
 * The order here is the order of the rows, and the prefix 'agent_' is what makes somebody an agent
 * in the fake below.
 */
const names = new Map([
  ['agent_aqi', '阿启'],
  ['agent_man', '小满'],
  ['usr_lin', '林见'],
]);

async function openPicker(question: Omit<AssigneeQuestion, 'projectId'>) {
  // One page without a further cursor, so the list is complete after the first fetch and offers no
  // row for more.
  const fetchPage = vi.fn(async () => ({
    items: [...names.keys()].map((memberId) => ProjectMemberView.of({ memberId })),
    nextCursor: undefined,
  }));
  const members = new ProjectPagedList({
    reads: new SteadyReads(),
    fetch: fetchPage,
    idOf: ({ memberId }) => memberId,
  });
  const people = {
    candidates: (_: string, known: readonly ProjectMemberView[]) =>
      known.map(({ memberId: id }) => ({
        id,
        name: names.get(id),
        isAgent: id.startsWith('agent_'),
      })),
    warmCandidates: async () => {},
  };
  // Only agent_man has an entry.
  const load = { items: [{ memberId: 'agent_man', inProgress: 1, queued: 2 }] };
  const container = new ProviderContainer([
    override(projectRepository, { membersOf: () => members } as never),
    override(projectPeople, people as never),
    override(DataProviders.channelMemberDirectory, { changes: new Emitter() } as never),
    override(DataProviders.restClient, {
      getAssigneeLoad: async () => assigneeLoadFromJson(load),
    } as never),
    override(DataProviders.attachmentCache, {} as never),
  ]);
  const answer = vi.fn<(choice?: ProjectAssigneeChoice) => void>();
  // Filled in by the listener once the page is open, so tests must read `driver` after the list is
  // there, not straight from the result.
  const panel: { driver?: MotionDriver } = {};
  function Opener() {
    const pick = useProjectAssigneePicker();
    const { entries } = useRootStack();
    useEffect(
      () =>
        entries.listen((open) => {
          // The last entry is the topmost page, which is the sheet after the button was clicked.
          panel.driver = open.at(-1)?.driver;
        }),
      [entries],
    );
    // The mock is called only when the promise resolves, with undefined too. No call means the
    // list is still open; a call with undefined means it closed with everything as it was.
    const open = async (button: Element) =>
      answer(await pick(button, { projectId: 'p', title: '负责人', ...question }));
    return (
      <button type="button" onClick={({ currentTarget }) => void open(currentTarget)}>
        选
      </button>
    );
  }
  const { screen } = await showOverlayApp(<Opener />, container);
  await screen.getByText('选').click();
  return { screen, answer, fetchPage, panel };
}

test('the first pick counts, with how busy that agent is', async () => {
  const { screen, answer } = await openPicker({ currentId: 'agent_aqi', showsLoad: true });
  // The name contains the load line, so this row is found only after the load has arrived, and the
  // pick below can carry it.
  const row = screen.getByRole('radio', { name: '小满，Agent，在做 1 · 排队 2 · 换过去排第 3 位' });
  await expect.element(row).not.toBeChecked();
  await expect.element(screen.getByRole('radio', { name: '阿启，Agent' })).toBeChecked();
  (row.element() as HTMLElement).click();
  // Both clicks are sent directly, with no waiting between them, so the second comes before the
  // timer of the first has run out.
  (screen.getByRole('radio', { name: '林见' }).element() as HTMLElement).click();
  await expect.element(row).toBeChecked();
  await expect
    .poll(() => answer.mock.lastCall?.[0])
    .toMatchObject({
      member: { memberId: 'agent_man' },
      load: { inProgress: 1, queued: 2 },
    });
});

test('a tap on the list while it comes up gives the task to nobody', async () => {
  const { screen, answer, panel } = await openPicker({ currentId: 'agent_aqi' });
  const row = screen.getByRole('radio', { name: '林见' });
  const tap = () => {
    const element = row.element();
    // Away from the tap that opened the list, or it would count as a double one.
    const { x: clientX, y: clientY } = element.getBoundingClientRect();
    const finger = { bubbles: true, clientX, clientY, detail: 1 };
    element.dispatchEvent(new PointerEvent('pointerdown', finger));
    element.dispatchEvent(new MouseEvent('click', finger));
  };
  await expect.element(row).toBeInTheDocument();
  const { driver } = panel;
  // Puts the sheet back to its start and lets it rise over a full minute, so that the first tap
  // surely meets it on its way. `finish` then ends the motion without the wait.
  if (driver) driver.value = 0;
  void driver?.animateTo(1, 60_000);
  tap();
  driver?.finish();
  await expect.element(row).not.toBeChecked();
  // The same tap now counts, which shows that the first was refused for its moment and not for its
  // form.
  tap();
  await expect.element(row).toBeChecked();
  await expect.poll(() => answer.mock.lastCall?.[0]?.member?.memberId).toBe('usr_lin');
});

// Nobody to nobody and a person to the same person are no change and give no choice. From a person
// to nobody gives an object whose member is undefined.
test.each([
  { currentId: undefined, pick: '暂不指派', choice: undefined },
  { currentId: 'usr_lin', pick: '林见', choice: undefined },
  { currentId: 'usr_lin', pick: '暂不指派', choice: { member: undefined } },
])('from $currentId to $pick', async ({ currentId, pick, choice }) => {
  const { screen, answer } = await openPicker({ currentId, offersNobody: true });
  await screen.getByRole('radio', { name: pick }).click();
  // `toEqual` passes over keys that are undefined, so the undefined `load` in the answer does not
  // matter, but undefined in place of the object would fail.
  await expect.poll(() => answer.mock.lastCall).toEqual([choice]);
});
