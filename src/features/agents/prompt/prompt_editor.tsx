import { firstUnits } from '../../../core/first_units';
import { useValue } from '../../../core/use_value';
import { limitedText } from '../../../widgets/forms/limited_text';
import { OtherVersion, TextEditFoot } from '../../../widgets/forms/text_edit_parts';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import { AgentPageHead } from '../agent_page_head';
import type { AgentPromptController } from './agent_prompt_controller';
import styles from './prompt_editor.module.css';

const maxLength = 16000;

/** The prompt as it is written, between the top bar and the keyboard. */
export function PromptEditor({ controller }: { controller: AgentPromptController }) {
  const { bottom, keyboard, tight } = useOverlayFrame();
  const agent = useValue(controller.agent);
  const text = useValue(controller.edit.text);
  const dirty = useValue(controller.edit.dirty);
  const save = useValue(controller.save);
  const nothingToSave = useValue(controller.nothingToSave);
  if (!agent) return null;
  return (
    <div className={styles.editor} style={{ bottom: keyboard > 0 ? keyboard : bottom }}>
      {!tight && <AgentPageHead agentId={agent.id} agent={agent} line="角色设定" />}
      {save === 'idle' && <OtherVersion edit={controller.edit} />}
      <textarea
        className={styles.field}
        aria-label="角色设定"
        placeholder="描述这个 Agent 的角色、职责与说话风格——支持 Markdown，保存后注入它每次会话的系统提示。"
        readOnly={save === 'saving'}
        value={text}
        autoCorrect="off"
        autoCapitalize="off"
        spellCheck={false}
        data-testid="prompt-input"
        {...limitedText(
          (text) => firstUnits(text, maxLength),
          (text) => controller.edit.write(text),
        )}
      />
      <TextEditFoot
        edit={{
          initial: agent.prompt,
          maxLength,
          note: (dirty) => `${dirty ? '已修改 · ' : ''}保存后自下次会话起生效`,
        }}
        length={text.length}
        dirty={dirty}
        hasNothing={nothingToSave}
        data-testid="prompt-meta"
      />
    </div>
  );
}
