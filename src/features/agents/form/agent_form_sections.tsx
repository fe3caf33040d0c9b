import type { ReactNode, RefObject } from 'react';
import { firstCharacters } from '../../../core/first_characters';
import { ArriveFade } from '../../../motion/arrive_fade';
import { FoldReveal } from '../../../motion/fold';
import type { AgentArchiveView } from '../../../protocol/agent_archive';
import * as AgentThinkingLevels from '../../../protocol/agent_thinking_levels';
import { FormTrouble } from '../../../widgets/forms/form_trouble';
import { limitedText } from '../../../widgets/forms/limited_text';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import { KelvoGroupRow } from '../../../widgets/rows/group_row';
import { ChatDetailModelRow } from '../../models/picker/chat_detail_model_row';
import { isCorpRef } from '../../models/picker/model_picker_groups';
import { deviceLabel } from '../archive/agent_archive_controller';
import type { AgentForm, AgentFormState } from './agent_form';
import type { ChoiceName } from './agent_form_choices';
import styles from './agent_form_sections.module.css';

const longestName = 32;
const longestPrompt = 16000;

interface FieldProps {
  form: AgentForm;
  state: AgentFormState;
}

export function NameSection({
  form,
  state: { name, lacksName },
  field,
}: FieldProps & { field: RefObject<HTMLInputElement | null> }) {
  return (
    <Section trouble={lacksName ? '请填写 Agent 名称' : undefined}>
      <input
        ref={field}
        className={styles.field}
        value={name}
        placeholder="给 Agent 起个名字"
        aria-label="Agent 名称"
        aria-invalid={lacksName}
        enterKeyHint="next"
        autoComplete="off"
        {...limitedText(
          (text) => firstCharacters(text, longestName),
          (text) => form.enter('name', text),
        )}
      />
    </Section>
  );
}

export function PromptSection({ form, state }: FieldProps) {
  return (
    <Section head="角色设定" headEnd="可留空">
      <textarea
        className={`${styles.field} ${styles.prompt}`}
        value={state.prompt}
        maxLength={longestPrompt}
        placeholder="描述这个 Agent 的角色、职责与说话风格…可留空，创建后在档案页「角色设定」中填写"
        aria-label="角色设定"
        onChange={({ target }) => form.enter('prompt', target.value)}
      />
    </Section>
  );
}

/** The model that the agent runs on, how hard it thinks, and on which device. */
export function RunSection({
  state,
  agent,
  onOpen,
}: {
  state: AgentFormState;
  agent: AgentArchiveView | undefined;
  onOpen: (choice: ChoiceName) => void;
}) {
  const { model, modelGone, lacksModel, thinkingLevel, thinkingNote, devices, deviceId } = state;
  const hasChoice = devices !== undefined && devices.length > 1;
  const device = devices?.find((one) => one.deviceId === deviceId);
  const trouble = troubleOf(state, agent);
  return (
    <Section
      head="运行设置"
      trouble={trouble}
      ringed={lacksModel}
      notes={[
        !trouble && (thinkingNote ?? '仅对思考模型生效；等级越高思考越深、响应越慢'),
        hasChoice && '你有多台设备在线：Agent 将部署并运行在所选设备上',
        devices?.length === 0 &&
          '当前没有在线的设备：创建后 Agent 将处于「待安置」状态，第一台启动数字同事服务的设备会自动认领它。',
      ]}
    >
      {model ? (
        <ChatDetailModelRow model={model} onClick={() => onOpen('model')} />
      ) : (
        <KelvoGroupRow
          title="模型"
          value={
            <span className={styles.noModel} data-failed={lacksModel || undefined}>
              {modelGone ? '请重新选择模型' : '请选择模型'}
            </span>
          }
          chevron
          onClick={() => onOpen('model')}
        />
      )}
      <KelvoGroupRow
        title="思考等级"
        value={AgentThinkingLevels.thinkName(thinkingLevel)}
        detail={thinkingLevel}
        chevron
        topDivider
        onClick={() => onOpen('thinking')}
      />
      <FoldReveal open={hasChoice}>
        <KelvoGroupRow
          title="宿主设备"
          value={device && deviceLabel(device)}
          chevron
          topDivider
          onClick={() => onOpen('device')}
        />
      </FoldReveal>
    </Section>
  );
}

function troubleOf(
  { model, modelGone, lacksModel }: AgentFormState,
  agent: AgentArchiveView | undefined,
): string | undefined {
  if (lacksModel) return '请先选择模型';
  if (!modelGone || model) return undefined;
  return isCorpRef(agent?.model.modelRef)
    ? '企业模型已失效，请重新选择'
    : '原模型已删除/未配置，请重新选择';
}

/** The member has to wait for the picture before the form can go. */
export function AvatarPending() {
  return (
    <ArriveFade>
      <div className={styles.pending} role="status">
        <KelvoSpinLoader size={14} />
        头像还在上传
      </div>
    </ArriveFade>
  );
}

function Section({
  head,
  headEnd,
  trouble,
  ringed = trouble !== undefined,
  notes = [],
  children,
}: {
  head?: string;
  headEnd?: string;
  trouble?: string;
  /** The card has a red ring. */
  ringed?: boolean;
  notes?: readonly (string | false | undefined)[];
  children: ReactNode;
}) {
  return (
    <section className={styles.section}>
      {head && (
        <div className={styles.head}>
          {head}
          <span>{headEnd}</span>
        </div>
      )}
      <div className={styles.card} data-ringed={ringed || undefined}>
        {children}
      </div>
      {trouble && (
        <ArriveFade key={trouble}>
          <FormTrouble text={trouble} />
        </ArriveFade>
      )}
      {notes.map(
        (note) =>
          note && (
            <p key={note} className={styles.note}>
              {note}
            </p>
          ),
      )}
    </section>
  );
}
