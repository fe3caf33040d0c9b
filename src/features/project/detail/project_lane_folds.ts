import { asBool, asMap } from '../../../core/wire_json';
import type { KeyValueStorage } from '../../../platform/key_value_storage';

const mostLanes = 40;

/** Which missions of a project's board the member has opened and closed, kept on the device. */
export class ProjectLaneFolds {
  readonly #storage: Pick<KeyValueStorage, 'read' | 'write'>;
  readonly #key: string;
  /** The one changed last is the last. */
  readonly #lanes = new Map<string, boolean>();
  #loading: Promise<void> | undefined;
  #loaded = false;

  constructor(
    storage: Pick<KeyValueStorage, 'read' | 'write'>,
    { memberId, projectId }: { memberId: string; projectId: string },
  ) {
    this.#storage = storage;
    this.#key = `kelvo.project.laneFolds.${memberId}.${projectId}`;
  }

  get loaded(): boolean {
    return this.#loaded;
  }

  /** The missions that were left open. */
  async load(): Promise<readonly string[]> {
    this.#loading ??= this.#read();
    await this.#loading;
    return [...this.#lanes].filter(([, open]) => open).map(([missionId]) => missionId);
  }

  isOpen(missionId: string): boolean | undefined {
    return this.#lanes.get(missionId);
  }

  put(missionId: string, open: boolean): void {
    this.#lanes.delete(missionId);
    this.#lanes.set(missionId, open);
    const [oldest] = this.#lanes.keys();
    if (this.#lanes.size > mostLanes && oldest !== undefined) this.#lanes.delete(oldest);
    this.#save();
  }

  /** Forgets missions that are gone. */
  drop(missionIds: ReadonlySet<string>): void {
    this.#forget((id) => missionIds.has(id));
  }

  /** Forgets all but these. */
  keep(missionIds: ReadonlySet<string>): void {
    this.#forget((id) => !missionIds.has(id));
  }

  #forget(isGone: (missionId: string) => boolean): void {
    const gone = [...this.#lanes.keys()].filter(isGone);
    for (const id of gone) this.#lanes.delete(id);
    if (gone.length > 0) this.#save();
  }

  #save(): void {
    // The lanes that are open stay open in this run; only the next one would not know.
    this.#storage.write(this.#key, JSON.stringify(Object.fromEntries(this.#lanes))).catch(() => {});
  }

  async #read(): Promise<void> {
    const stored = await this.#storage.read(this.#key).catch(() => undefined);
    for (const [missionId, value] of Object.entries(parsed(stored))) {
      const open = asBool(value);
      // What the member did meanwhile counts.
      if (open !== undefined && !this.#lanes.has(missionId)) this.#lanes.set(missionId, open);
    }
    this.#loaded = true;
  }
}

function parsed(stored: string | undefined): object {
  try {
    return asMap(JSON.parse(stored ?? '{}')) ?? {};
  } catch {
    return {};
  }
}
