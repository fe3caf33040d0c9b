import * as FailText from '../../../core/fail_text';
import { ChangeNotifier } from '../../../core/notifier';
import type { ModelTestResult } from '../../../protocol/provider_config';

export interface ModelTestOutcome {
  readonly ok: boolean;
  readonly text: string;
  /** For screen readers: what the text leaves out. */
  readonly detail?: string;
}

const longestReason = 80;

export function outcomeOf(result: ModelTestResult): ModelTestOutcome {
  const device = result.probeDeviceName?.trim();
  const byDevice = device && `由「${device}」测试`;
  if (result.ok) {
    const text = `连接正常 · ${result.latencyMs}ms`;
    return { ok: true, text: byDevice ? `${text} · ${byDevice}` : text };
  }
  const reason = result.error || '未知错误';
  const isLong = reason.length > longestReason;
  const shown = isLong ? `${reason.slice(0, longestReason)}…` : reason;
  const detail = [isLong && reason, byDevice].filter(Boolean).join('\n');
  return { ok: false, text: `测试失败：${shown}`, detail: detail || undefined };
}

/** The connection tests of the models on the page, and what came of them. */
export class ModelTests extends ChangeNotifier {
  readonly #test: (providerId: string, modelId: string) => Promise<ModelTestResult>;
  readonly #running = new Set<string>();
  readonly #outcomes = new Map<string, ModelTestOutcome>();
  /** Running tests whose settings have changed meanwhile. */
  readonly #outdated = new Set<string>();

  constructor(test: (providerId: string, modelId: string) => Promise<ModelTestResult>) {
    super();
    this.#test = test;
  }

  isRunning(modelId: string): boolean {
    return this.#running.has(modelId);
  }

  outcomeOf(modelId: string): ModelTestOutcome | undefined {
    return this.#outcomes.get(modelId);
  }

  /** Never fails: that is an outcome too. */
  async run(providerId: string, modelId: string): Promise<void> {
    if (this.#running.has(modelId)) return;
    this.#running.add(modelId);
    this.notify();
    const outcome = await this.#test(providerId, modelId).then(outcomeOf, (error) => ({
      ok: false,
      text: FailText.headed(error, '测试失败'),
    }));
    this.#running.delete(modelId);
    if (!this.#outdated.delete(modelId)) this.#outcomes.set(modelId, outcome);
    this.notify();
  }

  /** The model's settings have changed: what was found before says nothing about it any more. */
  forget(modelId: string): void {
    this.#outcomes.delete(modelId);
    if (this.#running.has(modelId)) this.#outdated.add(modelId);
    this.notify();
  }
}
