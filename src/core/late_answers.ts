/** The row after a change; none when it goes. On a row that knows of the change already it must do no harm. */
export type RowChange<Row> = (row: Row | undefined) => Row | undefined;

interface Note<Row> {
  readonly id: string;
  readonly change: RowChange<Row>;
}

/** What changed since an answer was asked for, and what the server had not been told by then. */
export class ChangesSince<Row> {
  /** Rises with each question: of two answers, the one that was asked for later is the newer. */
  readonly turn: number;
  readonly #notes: ReadonlySet<Note<Row>>;

  constructor(notes: ReadonlySet<Note<Row>> = new Set(), turn = 0) {
    this.#notes = notes;
    this.turn = turn;
  }

  get isEmpty(): boolean {
    return this.#notes.size === 0;
  }

  get ids(): ReadonlySet<string> {
    return new Set([...this.#notes].map(({ id }) => id));
  }

  has(id: string): boolean {
    return [...this.#notes].some((note) => note.id === id);
  }

  /** The row of the answer as it is by now; none when it is gone. */
  rowOf(id: string, answered: Row | undefined): Row | undefined {
    let row = answered;
    for (const note of this.#notes) if (note.id === id) row = note.change(row);
    return row;
  }

  /** The rows of the answer as they are by now, those that came since at the end. */
  upToDate(answered: readonly Row[], idOf: (row: Row) => string): Row[] {
    const rows = new Map(answered.map((row): [string, Row | undefined] => [idOf(row), row]));
    for (const { id, change } of this.#notes) rows.set(id, change(rows.get(id)));
    return [...rows.values()].filter((row) => row !== undefined);
  }
}

export interface LateAnswer<T, Row> {
  readonly answer: T;
  readonly since: ChangesSince<Row>;
}

/**
 * An answer shows the server as it was when it was asked; what came by push or was set by the member since then wins:
 *
 *     const late = new LateAnswers<Person>();
 *     late.note(id, (person) => person && { ...person, name });
 *     const { answer, since } = await late.ask(client.fetchPeople());
 *     people = since.upToDate(answer, (person) => person.id);
 */
export class LateAnswers<Row> {
  readonly #waiting = new Set<Set<Note<Row>>>();
  readonly #unsaved = new Set<Note<Row>>();
  #turn = 0;

  async ask<T>(request: Promise<T>): Promise<LateAnswer<T, Row>> {
    const notes = new Set(this.#unsaved);
    const turn = ++this.#turn;
    this.#waiting.add(notes);
    try {
      return { answer: await request, since: new ChangesSince(notes, turn) };
    } finally {
      this.#waiting.delete(notes);
    }
  }

  /** Something changed here, by push or with the server's consent. */
  note(id: string, change: RowChange<Row>): void {
    for (const notes of this.#waiting) notes.add({ id, change });
  }

  /** The member set something that shows before the server has it; when it is refused, nothing was changed. */
  async noteWhile<T>(saving: Promise<T>, id: string, change: RowChange<Row>): Promise<T> {
    const note = { id, change };
    this.#unsaved.add(note);
    for (const notes of this.#waiting) notes.add(note);
    try {
      return await saving;
    } catch (error) {
      for (const notes of this.#waiting) notes.delete(note);
      throw error;
    } finally {
      this.#unsaved.delete(note);
    }
  }
}
