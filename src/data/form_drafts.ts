import { ValueNotifier } from '../core/notifier';
import { sameValue } from '../core/same_value';
import type { KeptEdits } from './kept_edits';

/** What the member has changed in a form and not sent. */
export type FormDraft<T> = ValueNotifier<Partial<T>> & {
  /**
   * What the member knows of, if the form changes something: first what was saved when they began, then what they sent
   * and what they agreed to replace. It is stored with the next change.
   */
  known?: readonly Partial<T>[];
};

type Kept = Pick<KeptEdits, 'of' | 'basisOf' | 'keep' | 'forget'>;

/** The drafts of one kind of form, by what each is about. They outlive the page, but for what is secret. */
export class FormDrafts<T extends object> {
  readonly #kept: Kept;
  readonly #kind: string;
  readonly #secret: keyof T | undefined;
  readonly #drafts = new Map<string, FormDraft<T>>();

  /** `secret`: the field that is never stored. */
  constructor(kept: Kept, kind: string, secret?: keyof T & string) {
    this.#kept = kept;
    this.#kind = kind;
    this.#secret = secret;
  }

  async of(id: string): Promise<FormDraft<T>> {
    const stored = await this.#kept.of(this.#keptId(id));
    const basis = await this.#kept.basisOf(this.#keptId(id));
    const known = this.#drafts.get(id);
    if (known) return known;
    const draft: FormDraft<T> = new ValueNotifier<Partial<T>>(JSON.parse(stored ?? '{}'));
    if (basis) draft.known = JSON.parse(basis);
    this.#drafts.set(id, draft);
    draft.listen(() => this.#keep(id, draft));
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
    const text = this.#storable(draft.value);
    if (text === '{}') this.#kept.forget(this.#keptId(id));
    else this.#kept.keep(this.#keptId(id), text, draft.known && this.#storable(draft.known));
  }

  #storable(values: Partial<T> | readonly Partial<T>[]): string {
    return JSON.stringify(values, (name, value) => (name === this.#secret ? undefined : value));
  }

  #keptId(id: string): string {
    return `${this.#kind}.${id}`;
  }
}

/** Changes the draft of something that is `saved` already. What is as it was saved would undo what others change. */
export function changeDraft<T extends object>(
  draft: FormDraft<T>,
  changes: Partial<T>,
  saved: T,
): void {
  const { value, known: [basis, ...sent] = [] } = draft;
  const entered: Partial<T> = { ...value, ...changes };
  const changed = fieldsOf(entered).filter((field) => !sameValue(entered[field], saved[field]));
  draft.known = [pick({ ...saved, ...basis }, changed), ...sent];
  draft.value = pick(entered, changed);
}

/** The draft goes out, over what is `saved`. Should the answer be lost, what arrived is nobody else's change. */
export function noteSent<T extends object>(draft: FormDraft<T>, saved: T): void {
  const { value, known = [] } = draft;
  draft.known = [...known, pick(saved, fieldsOf(value)), value];
  // Stores it.
  draft.value = { ...value };
}

/** Drops what is saved by now: it was on its way when the last page went. */
export function dropArrived<T extends object>(draft: FormDraft<T>, saved: T): void {
  const { value, known: [basis = {}] = [] } = draft;
  const arrived = fieldsOf(value).filter(
    (field) =>
      sameValue(value[field], saved[field]) ||
      // Space around a text is not sent; while nothing else is saved, the next word may follow it.
      (saysSame(field, value, saved) && !saysSame(field, basis, saved)),
  );
  if (arrived.length > 0) changeDraft(draft, pick(saved, arrived), saved);
}

/** The changed fields in which there is something that the member doesn't know of: somebody else has changed them, too. */
export function newsBelow<T extends object>(
  { value, known: [basis = {}, ...others] = [] }: FormDraft<T>,
  saved: T,
): readonly (keyof T)[] {
  return fieldsOf(value).filter(
    (field) => field in basis && ![basis, ...others].some((one) => saysSame(field, one, saved)),
  );
}

const fieldsOf = <T extends object>(values: Partial<T>) => Object.keys(values) as (keyof T)[];

/** Apart from space around a text. */
function saysSame<T extends object>(field: keyof T, one: Partial<T>, other: Partial<T>): boolean {
  const [a, b] = [one[field], other[field]].map((value) =>
    typeof value === 'string' ? value.trim() : value,
  );
  return sameValue(a, b);
}

function pick<T extends object>(values: Partial<T>, fields: readonly (keyof T)[]): Partial<T> {
  return Object.fromEntries(fields.map((field) => [field, values[field]])) as Partial<T>;
}
