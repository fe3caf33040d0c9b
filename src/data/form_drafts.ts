import { ValueNotifier } from '../core/notifier';
import type { KeptEdits } from './kept_edits';

/** What the member has changed in a form and not sent. */
export type FormDraft<T> = ValueNotifier<Partial<T>>;

/** The drafts of one kind of form, by what each is about. They outlive the page, but for what is secret. */
export class FormDrafts<T extends object> {
  readonly #kept: Pick<KeptEdits, 'of' | 'keep' | 'forget'>;
  readonly #kind: string;
  readonly #secret: keyof T | undefined;
  readonly #drafts = new Map<string, FormDraft<T>>();

  /** `secret`: the field that is never stored. */
  constructor(
    kept: Pick<KeptEdits, 'of' | 'keep' | 'forget'>,
    kind: string,
    secret?: keyof T & string,
  ) {
    this.#kept = kept;
    this.#kind = kind;
    this.#secret = secret;
  }

  async of(id: string): Promise<FormDraft<T>> {
    const stored = await this.#kept.of(this.#keptId(id));
    const draft = this.#drafts.get(id) ?? new ValueNotifier<Partial<T>>(JSON.parse(stored ?? '{}'));
    if (!this.#drafts.has(id)) {
      this.#drafts.set(id, draft);
      draft.listen(() => this.#keep(id, draft));
    }
    return draft;
  }

  /** It is sent or given up; the form that still closes keeps showing it. */
  forget(id: string): void {
    this.#drafts.delete(id);
    this.#kept.forget(this.#keptId(id));
  }

  /** The next member has nothing to do with them. */
  clear(): void {
    this.#drafts.clear();
  }

  #keep(id: string, draft: FormDraft<T>): void {
    if (this.#drafts.get(id) !== draft) return;
    const text = JSON.stringify({
      ...draft.value,
      ...(this.#secret && { [this.#secret]: undefined }),
    });
    if (text === '{}') this.#kept.forget(this.#keptId(id));
    else this.#kept.keep(this.#keptId(id), text);
  }

  #keptId(id: string): string {
    return `${this.#kind}.${id}`;
  }
}
