import { useEffect, useState } from 'react';
import { ValueNotifier } from '../../../core/notifier';
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { loadModels, type OfferedModels } from '../../models/picker/model_choice';
import type { ModelPickerGroupVm, ModelPickerRowVm } from '../../models/picker/model_picker_groups';
import { ModelGroups } from '../../models/picker/model_picker_list';
import { deviceLabel } from '../archive/agent_archive_controller';
import { thinkingOptions } from '../archive/settings/archive_pickers';
import { type OptionSheet, Options } from '../archive/settings/option_sheet';
import type { AgentForm, AgentFormState } from './agent_form';
import styles from './agent_form_choices.module.css';

export const choiceTitles = {
  model: '选择模型',
  thinking: '思考等级',
  device: '宿主设备',
} as const;
export type ChoiceName = keyof typeof choiceTitles;

interface ChoiceProps {
  form: AgentForm;
  state: AgentFormState;
  onPicked: () => void;
}

/** A page over the form, on which one of its values is chosen. */
export function AgentFormChoice({ name, ...props }: ChoiceProps & { name: ChoiceName }) {
  const { form, state, onPicked } = props;
  if (name === 'model') return <Models {...props} />;
  const pick = (take: (value: string) => void) => (value: string | undefined) => {
    if (value !== undefined) take(value);
    onPicked();
  };
  return (
    <div className={styles.options}>
      {name === 'thinking' ? (
        <Options
          sheet={{
            ...thinkingOptions(state.thinkingLevels, state.thinkingLevel),
            foot: '仅对思考模型生效；等级越高思考越深、响应越慢。可选的档随模型变化。',
          }}
          onPick={pick((level) => form.pickThinking(level))}
        />
      ) : (
        <Options sheet={deviceOptions(state)} onPick={pick((id) => form.pickDevice(id))} />
      )}
    </div>
  );
}

function deviceOptions({ devices = [], deviceId }: AgentFormState): OptionSheet<string> {
  return {
    title: choiceTitles.device,
    items: devices.map((device) => ({
      value: device.deviceId,
      title: deviceLabel(device),
      subtitle: '在线',
      dot: 'on',
      icon: <KelvoLineIcon kind="device" size={20} />,
      selected: device.deviceId === deviceId,
    })),
  };
}

/** Asked for anew each time: the member may come back from adding one. */
function Models({ form, state: { model }, onPicked }: ChoiceProps) {
  const client = useProvider(DataProviders.restClient);
  const reads = useProvider(DataProviders.steadyReads);
  const [choice] = useState(() => ({
    models: new ValueNotifier<OfferedModels>({ phase: 'loading' }),
    subscriptions: new ValueNotifier<readonly ModelPickerGroupVm[]>([]),
  }));
  useEffect(() => {
    void reads.readFor(choice, () => loadModels(client, choice.models));
    return () => reads.stopTrying(choice);
  }, [client, reads, choice]);
  const pick = (row: ModelPickerRowVm) => {
    const { value: models } = choice.models;
    const groups = models.phase === 'ready' ? models.groups : [];
    const group = groups.find(({ rows }) => rows.includes(row));
    if (group) form.pickModel(row, group);
    onPicked();
  };
  return (
    <ModelGroups
      choice={choice}
      query=""
      row={{
        currentRef: model?.modelRef,
        currentSubtitle: undefined,
        pendingRef: undefined,
        spins: false,
        onPick: pick,
      }}
    />
  );
}
