import type { Unsubscribe, ValueListenable } from '../../core/notifier';
import { type AppLifecycleState, inBackground } from '../../platform/app_lifecycle';
import type { GlassQuality } from './kelvo_glass';

export interface GlassTierParts {
  readonly storage: {
    read(key: string): Promise<string | undefined>;
    write(key: string, value: string): Promise<void>;
  };
  readonly lifecycle: ValueListenable<AppLifecycleState>;
  /** How long each frame took, in milliseconds, while something moves; see `movingFrames`. */
  readonly frames: { listen(onGap: (milliseconds: number) => void): Unsubscribe };
  /** False where the device cannot blur at all. */
  readonly accelerated: boolean;
  readonly now: () => number;
}

const key = 'kelvo_glass_tier';
const lastingTime = 7 * 24 * 3600 * 1000;
const warmUpTime = 3000;
const framesToJudge = 180;
const ranks: readonly GlassQuality[] = ['minimal', 'standard', 'premium'];

interface TierRecord {
  readonly tier: GlassQuality;
  /** When the tier was last changed. */
  readonly stamp: number;
  /** What an earlier run measured. */
  readonly measured: GlassQuality | undefined;
  readonly fast: number;
  readonly medium: number;
  readonly slow: number;
}

const fresh: TierRecord = {
  tier: 'premium',
  stamp: 0,
  measured: undefined,
  fast: 0,
  medium: 0,
  slow: 0,
};

/**
 * Chooses the glass of each launch from the frames of earlier ones. The quality falls only when two runs in a row
 * measured too little for it, and a lowered one is tried again after a week.
 */
export class KelvoGlassTier {
  /** The quality for the whole run. */
  readonly startQuality: GlassQuality;
  readonly #parts: GlassTierParts;
  readonly #launch: TierRecord;
  #current: TierRecord;
  #judged = false;
  #readFailed: boolean;
  #dirty = false;
  #warmUntil = 0;
  #continuous = false;
  #stops: Unsubscribe[] = [];

  private constructor(parts: GlassTierParts, launch: TierRecord, readFailed: boolean) {
    this.#parts = parts;
    this.#launch = launch;
    this.#current = launch;
    this.#readFailed = readFailed;
    this.startQuality = parts.accelerated ? launch.tier : 'minimal';
  }

  static async load(parts: GlassTierParts): Promise<KelvoGlassTier> {
    try {
      const stored = parseRecord(await parts.storage.read(key));
      const lasts = stored?.tier === 'premium' || parts.now() - (stored?.stamp ?? 0) < lastingTime;
      return new KelvoGlassTier(parts, stored && lasts ? stored : fresh, false);
    } catch {
      return new KelvoGlassTier(parts, fresh, true);
    }
  }

  /** Watches the frames from now on; call it once the app is on screen. */
  start(): void {
    const { accelerated, frames, lifecycle } = this.#parts;
    if (!accelerated || this.#stops.length > 0) return;
    this.#warmUp();
    this.#stops = [
      frames.listen((gap) => this.#onFrame(gap)),
      lifecycle.listen((state) => {
        if (state === 'resumed') this.#warmUp();
        else if (inBackground(state) && this.#dirty) void this.#persist();
      }),
    ];
  }

  stop(): void {
    for (const stop of this.#stops.splice(0)) stop();
  }

  #warmUp(): void {
    this.#warmUntil = this.#parts.now() + warmUpTime;
  }

  #onFrame(gap: number): void {
    if (gap > 1000) this.#continuous = false;
    else if (gap <= 20) this.#continuous = true;
    if (!this.#continuous || this.#parts.now() < this.#warmUntil) return;

    const speed = gap < 20 ? 'fast' : gap <= 28 ? 'medium' : 'slow';
    this.#current = { ...this.#current, [speed]: this.#current[speed] + 1 };
    this.#dirty = true;
    const { fast, medium, slow } = this.#current;
    if (fast + medium + slow >= framesToJudge) this.#judge();
  }

  #judge(): void {
    const { fast, medium, slow } = this.#current;
    const need = Math.ceil(0.75 * (fast + medium + slow));
    const measured = fast >= need ? 'premium' : fast + medium >= need ? 'standard' : 'minimal';
    const { tier: launched, stamp, measured: before = 'premium' } = this.#launch;
    const tier = lower(launched, higher(before, measured));
    this.#current = {
      ...fresh,
      tier,
      stamp: tier === launched ? stamp : this.#parts.now(),
      measured,
    };
    this.#judged = true;
    void this.#persist();
  }

  /** Failures are nobody's business: the next time in the background writes again. */
  async #persist(): Promise<void> {
    const { storage } = this.#parts;
    this.#dirty = false;
    try {
      if (this.#readFailed && (await this.#canRead())) {
        // There may be a record that this run never saw: it stays.
        this.stop();
        return;
      }
      await storage.write(key, this.#recordText());
      this.#readFailed = false;
    } catch {}
  }

  async #canRead(): Promise<boolean> {
    try {
      await this.#parts.storage.read(key);
      return true;
    } catch {
      return false;
    }
  }

  #recordText(): string {
    const { tier, stamp, measured = '-', fast, medium, slow } = this.#current;
    const counts = this.#judged ? [0, 0, 0] : [fast, medium, slow];
    return [tier, stamp, measured, ...counts].join('|');
  }
}

/** Nothing unless every field is as it was written. */
function parseRecord(text: string | undefined): TierRecord | undefined {
  const [tierName, stamp, measuredName, fast, medium, slow, ...rest] = text?.split('|') ?? [];
  const tier = ranks.find((rank) => rank === tierName);
  const measured = ranks.find((rank) => rank === measuredName);
  const numbers = [stamp, fast, medium, slow];
  if (!tier || (!measured && measuredName !== '-') || rest.length > 0) return undefined;
  if (!numbers.every((number) => number && /^-?\d+$/.test(number))) return undefined;
  return {
    tier,
    stamp: Number(stamp),
    measured,
    fast: Number(fast),
    medium: Number(medium),
    slow: Number(slow),
  };
}

function lower(a: GlassQuality, b: GlassQuality): GlassQuality {
  return ranks.indexOf(a) < ranks.indexOf(b) ? a : b;
}

function higher(a: GlassQuality, b: GlassQuality): GlassQuality {
  return ranks.indexOf(a) > ranks.indexOf(b) ? a : b;
}
