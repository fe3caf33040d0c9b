import { useEffect, useRef, useState } from 'react';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useRead, useValue } from '../../../core/use_value';
import { newAgents } from '../../../data/agents/new_agents';
import * as DataProviders from '../../../data/data_providers';
import { keptEdits } from '../../../data/kept_edits';
import type { MotionRoute } from '../../../motion/pages/motion_route';
import * as MotionRoutes from '../../../motion/pages/motion_routes';
import { usePage } from '../../../motion/pages/page_context';
import type { AgentArchiveView } from '../../../protocol/agent_archive';
import { FormSheet } from '../../../widgets/forms/form_sheet';
import { FormServerTrouble } from '../../../widgets/forms/form_trouble';
import { enterGoesOn } from '../../../widgets/keyboard/form_keyboard';
import { useToast } from '../../../widgets/overlays/overlay_context';
import type { AgentArchiveCell } from '../archive/agent_archive_cell';
import { AgentAvatarField } from './agent_avatar_field';
import { AgentForm, pictureUploads } from './agent_form';
import { AgentFormChoice, type ChoiceName, choiceTitles } from './agent_form_choices';
import { AvatarPending, NameSection, PromptSection, RunSection } from './agent_form_sections';

const titleOf = (agent: AgentArchiveView | undefined) => (agent ? '编辑 Agent' : '新建 Agent');

export function agentFormRoute(cell: AgentArchiveCell | undefined): MotionRoute<void> {
  return MotionRoutes.sheet(() => <AgentFormSheet cell={cell} />, {
    barrierLabel: titleOf(cell?.value),
    barrierColor: 'var(--scrim)',
  });
}

/** Makes a new agent of the member, or changes the given one. */
function AgentFormSheet({ cell }: { cell: AgentArchiveCell | undefined }) {
  const [agent] = useState(cell?.value);
  const form = useForm(cell);
  const state = useValue(form.state);
  const isAtStake = useRead(form.state, () => form.isAtStake);
  /** The last one that was opened stays in sight while it leaves; each time it is a new one. */
  const [choice, setChoice] = useState<{ name: ChoiceName; round: number }>();
  const [chooses, setChooses] = useState(false);
  const nameField = useRef<HTMLInputElement>(null);
  const submit = async () => {
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    await form.submit();
    if (form.state.value.lacksName) nameField.current?.focus();
  };
  const open = (name: ChoiceName) => {
    setChoice({ name, round: (choice?.round ?? 0) + 1 });
    setChooses(true);
  };
  const leaveChoice = () => setChooses(false);
  return (
    <FormSheet
      tall
      padRoom={{ above: 60, below: 60 }}
      title={titleOf(agent)}
      submitLabel={agent ? '保存' : '创建'}
      busy={state.submitting}
      atStake={isAtStake}
      choice={
        choice && (
          <AgentFormChoice
            key={choice.round}
            name={choice.name}
            form={form}
            state={state}
            onPicked={leaveChoice}
          />
        )
      }
      choiceTitle={chooses && choice ? choiceTitles[choice.name] : undefined}
      testIds={{ sheet: 'agent-form', submit: 'agent-form-submit' }}
      onSubmit={() => void submit()}
      onGiveUp={() => form.forget()}
      onLeaveChoice={leaveChoice}
    >
      <form onKeyDown={enterGoesOn}>
        <AgentAvatarField form={form} state={state} agent={agent} />
        <NameSection form={form} state={state} field={nameField} />
        {!agent && <PromptSection form={form} state={state} />}
        <RunSection state={state} agent={agent} onOpen={open} />
        <FormServerTrouble text={state.serverError} data-testid="agent-form-trouble" />
        {state.waitsForAvatar && <AvatarPending />}
      </form>
    </FormSheet>
  );
}

function useForm(cell: AgentArchiveCell | undefined): AgentForm {
  const page = usePage();
  const client = useProvider(DataProviders.restClient);
  const agents = useProvider(newAgents);
  const auth = useProvider(DataProviders.authStore);
  const contacts = useProvider(DataProviders.contactsRepository);
  const resync = useProvider(DataProviders.resyncCoordinator);
  const kept = useProvider(keptEdits);
  const uploads = useProvider(pictureUploads);
  const toast = useToast();
  const form = useOwned(() => {
    const { memberId = '' } = auth.value;
    return new AgentForm({
      cell,
      memberId,
      isSignedIn: () => auth.value.memberId === memberId,
      client,
      agents,
      kept,
      uploads,
      close: (done) => {
        if (done) {
          toast.show('check', done);
          void resync.refreshMyAgents();
          contacts.ensureLoaded({ force: true }).catch((error) => {
            console.warn('[agent-form] the contacts show what they had', error);
          });
        }
        page?.pop();
      },
    });
  });
  useEffect(() => void form.start(), [form]);
  return form;
}
