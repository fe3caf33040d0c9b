import { useMotionReduce } from '../../../motion/motion_scope';
import type { AgentPromptMode } from './agent_prompt_controller';
import styles from './prompt_segment.module.css';

const labels: Readonly<Record<AgentPromptMode, string>> = { preview: '预览', edit: '编辑' };
const modes = ['preview', 'edit'] as const;

/** Switches between reading the prompt and writing it. */
export function PromptSegment({
  mode: chosen,
  onPick,
}: {
  mode: AgentPromptMode;
  onPick: (mode: AgentPromptMode) => void;
}) {
  const reduce = useMotionReduce();
  return (
    <div className={styles.track} data-mode={chosen} data-still={reduce || undefined}>
      {modes.map((mode) => (
        <button
          key={mode}
          type="button"
          className={styles.segment}
          aria-pressed={mode === chosen}
          data-testid={`prompt-seg-${mode}`}
          onClick={() => {
            if (mode !== chosen) onPick(mode);
          }}
        >
          {labels[mode]}
        </button>
      ))}
    </div>
  );
}
