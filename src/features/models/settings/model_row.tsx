/*
 * Draws one model as a row with its tags, its protocol and the latest connection test. Running
 * flags and outcomes live in `ModelTests` under the model's id; the row reads them there and
 * passes them down to the button and the result line. A press on the button goes out through
 * `onTest`, and what comes of it returns through `tests`.
 */
import { useRead } from '../../../core/use_value';
import { useBusyGrace } from '../../../motion/busy_grace';
import { BusyLabel } from '../../../motion/busy_label';
import { ContentSwap } from '../../../motion/content_swap';
import { FoldReveal } from '../../../motion/fold';
import { PopScale } from '../../../motion/pop_scale';
import { Pressable } from '../../../motion/pressable';
import { useChanges } from '../../../motion/use_changes';
import type { ProviderModelConfigView } from '../../../protocol/provider_config';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import { apiLabel } from './model_options';
import styles from './model_row.module.css';
import type { ModelTestOutcome, ModelTests } from './model_tests';

/** A model, with the button that tests its connection and what came of that. */
export function ModelRow({
  model,
  tests,
  onEdit,
  onTest,
}: {
  model: ProviderModelConfigView;
  tests: ModelTests;
  onEdit: () => void;
  onTest: () => void;
}) {
  const { id, name, modelId, api, reasoning, hasModelKey } = model;
  // A flag that is off leaves `false` in the list; filtering it out lets the length tell whether
  // there is a tag to draw.
  const tags = [reasoning && '思考模型', hasModelKey && '独立密钥'].filter(Boolean);
  const testing = useRead(tests, (tests) => tests.isRunning(id));
  // The earlier outcome stays in place during a repeated test, so this can be set while `testing`
  // is true. In a first test it is undefined, and only the button shows that something runs.
  const outcome = useRead(tests, (tests) => tests.outcomeOf(id));
  return (
    <div className={styles.row}>
      <Pressable
        kind="chrome"
        delayed
        className={styles.edit}
        aria-label={`编辑模型 ${name}`}
        data-testid={`model-row-${id}`}
        onClick={onEdit}
      />
      <div className={styles.content}>
        <div className={styles.line}>
          <span className={styles.name}>{name}</span>
          {tags.length > 0 && <span className={styles.tag}>{tags.join(' · ')}</span>}
        </div>
        <div className={styles.about}>
          <span className={styles.modelId}>{modelId}</span> · {apiLabel(api)}
        </div>
        <FoldReveal open={outcome !== undefined} dropWhenClosed>
          {outcome && <TestResult id={id} outcome={outcome} testing={testing} />}
        </FoldReveal>
      </div>
      <TestButton id={id} testing={testing} onTest={onTest} />
    </div>
  );
}

function TestButton({ id, testing, onTest }: { id: string; testing: boolean; onTest: () => void }) {
  // Only the spinner goes through `useBusyGrace`; the label for screen readers and `data-testing`
  // follow `testing` directly.
  const spinning = useBusyGrace(testing);
  return (
    <Pressable
      kind="object"
      className={styles.test}
      aria-label={testing ? '测试中' : '测试'}
      data-testid={`model-test-${id}`}
      data-testing={testing || undefined}
      onClick={onTest}
    >
      <span className={styles.pill}>
        <BusyLabel busy={spinning} indicator={<KelvoSpinLoader size={14} />}>
          测试
        </BusyLabel>
      </span>
    </Pressable>
  );
}

function TestResult({
  id,
  outcome,
  testing,
}: {
  id: string;
  outcome: ModelTestOutcome;
  testing: boolean;
}) {
  const { ok, text, detail } = outcome;
  // A repeated test with the same answer still alters this string, because `testing` goes to true
  // and back. The count serves as the key of `PopScale`, so each new count mounts the icon afresh.
  const changes = useChanges(`${testing} ${ok} ${text}`);
  // `testing` is asked first, because `ok` belongs to the previous test until the new one ends.
  const look = testing ? 'testing' : ok ? 'ok' : 'failed';
  const shown = testing ? '正在测试…' : text;
  return (
    <div
      className={styles.result}
      role="status"
      aria-description={testing ? undefined : detail}
      data-look={look}
      data-testid={`model-result-${id}`}
    >
      <PopScale key={changes} play={changes > 0 && !testing} className={styles.resultIcon}>
        {!testing && <KelvoLineIcon kind={ok ? 'ok' : 'alert'} size={14} />}
      </PopScale>
      <ContentSwap swapKey={shown} className={styles.resultText}>
        <div className={styles.resultLines}>{shown}</div>
      </ContentSwap>
    </div>
  );
}
