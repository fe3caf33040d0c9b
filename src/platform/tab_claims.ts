/** Lets one tab of the app work on something while the others leave it alone. */
export interface TabClaims {
  /** False when this or another tab has it. It is free again after `release`, and when the tab ends in any way. */
  claim(name: string): Promise<boolean>;
  release(name: string): void;
}

export class BrowserTabClaims implements TabClaims {
  readonly #held = new Map<string, () => void>();

  async claim(name: string): Promise<boolean> {
    if (this.#held.has(name)) return false;
    const { locks } = navigator as { locks?: LockManager };
    return new Promise((resolve) => {
      const hold = (lock: Lock | null) => {
        resolve(lock !== null);
        return lock && new Promise<void>((release) => this.#held.set(name, release));
      };
      // Without https, or where it may store nothing, a page has no locks, nor anything that tabs could share.
      const alone = () => {
        this.#held.set(name, () => {});
        resolve(true);
      };
      if (locks) locks.request(`kelvo ${name}`, { ifAvailable: true }, hold).catch(alone);
      else alone();
    });
  }

  release(name: string): void {
    this.#held.get(name)?.();
    this.#held.delete(name);
  }
}
