import { ChangeNotifier, type Unsubscribe } from '../../../core/notifier';
import { asMap } from '../../../core/wire_json';
import type { KeyValueStorage } from '../../../platform/key_value_storage';
import type { ProjectMissionLane } from './lane_state';

const mostKept = 40;
const mostByDefault = 2;

/**
 * Which missions of a project's board are open: as the member left them, which is kept on the device. One that they
 * never touched is open where few missions have much room and something goes on in it.
 */
export class ProjectLaneFolds extends ChangeNotifier {
  readonly #storage: KeyValueStorage;
  readonly #key: string;
  /** What the member opened and closed; the one changed last is the last. */
  #chosen: ReadonlyMap<string, boolean> = new Map();
  readonly #openByDefault = new Set<string>();
  /** Nothing opens by default under the eyes of the reader: that is decided when a board first shows the mission. */
  readonly #met = new Set<string>();
  #boards = 0;
  #loading: Promise<void> | undefined;

  constructor(
    storage: KeyValueStorage,
    { memberId, projectId }: { memberId: string; projectId: string },
  ) {
    super();
    this.#storage = storage;
    this.#key = `kelvo.project.laneFolds.${memberId}.${projectId}`;
  }

  isOpen(missionId: string): boolean {
    return this.#chosen.get(missionId) ?? this.#openByDefault.has(missionId);
  }

  /** Those that matter most to the member come last. */
  get allOpen(): readonly string[] {
    const untouched = [...this.#openByDefault].filter((id) => !this.#chosen.has(id));
    return [...untouched, ...[...this.#chosen.keys()].filter((id) => this.isOpen(id))];
  }

  /** The member opens or closes a mission. */
  put(missionId: string, open: boolean): void {
    const others = [...this.#chosen].filter(([id]) => id !== missionId);
    this.#chosen = new Map([...others, [missionId, open]]);
    void this.#save();
    this.notify();
  }

  /** A board shows the missions, until the returned function is called. */
  attach(): Unsubscribe {
    this.#boards += 1;
    this.#met.clear();
    return () => {
      this.#boards -= 1;
      if (this.#boards === 0) this.#openByDefault.clear();
    };
  }

  /** These are on the board by now. */
  meet(missions: readonly ProjectMissionLane[], hasRoom: () => boolean): void {
    const fresh = missions.filter(({ head }) => !this.#met.has(head.missionId));
    for (const { head } of fresh) this.#met.add(head.missionId);
    const busy = fresh.filter(({ head }) => head.counts.inProgress > 0);
    if (busy.length === 0 || missions.length > mostByDefault || !hasRoom()) return;
    for (const { head } of busy) this.#openByDefault.add(head.missionId);
    this.notify();
  }

  /** Forgets missions that have ended. */
  drop(hasEnded: (missionId: string) => boolean): void {
    for (const id of [...this.#openByDefault].filter(hasEnded)) this.#openByDefault.delete(id);
    const left = [...this.#chosen].filter(([id]) => !hasEnded(id));
    if (left.length === this.#chosen.size) return;
    this.#chosen = new Map(left);
    void this.#save();
  }

  /** Resolves when it is known how the member left the missions the last time. */
  load(): Promise<void> {
    this.#loading ??= this.#read();
    return this.#loading;
  }

  async #read(): Promise<void> {
    const stored = await this.#storage.read(this.#key).catch(() => undefined);
    // What the member did meanwhile counts.
    this.#chosen = new Map([...parsed(stored), ...this.#chosen]);
    this.notify();
  }

  async #save(): Promise<void> {
    await this.load();
    const kept = Object.fromEntries([...this.#chosen].slice(-mostKept));
    // The lanes that are open stay open in this run; only the next one would not know.
    await this.#storage.write(this.#key, JSON.stringify(kept)).catch(() => {});
  }
}

function parsed(stored: string | undefined): readonly [string, boolean][] {
  try {
    const lanes = Object.entries(asMap(JSON.parse(stored ?? '{}')) ?? {});
    return lanes.filter((lane): lane is [string, boolean] => typeof lane[1] === 'boolean');
  } catch {
    return [];
  }
}
