/** Follows the lines of a text and tells which of them belong to fenced code. */
export class OpenFence {
  #run = '';

  get isOpen(): boolean {
    return this.#run !== '';
  }

  /** True for a line of fenced code, the fences themselves included. */
  read(line: string): boolean {
    const run = fence.exec(line)?.[1];
    const open = this.#run;
    if (open === '') {
      this.#run = run ?? '';
      return this.isOpen;
    }
    const closes = run?.startsWith(open) && line.trimEnd().endsWith(run);
    if (closes) this.#run = '';
    return true;
  }
}

/** Behind quote marks and indentation. What follows backticks must hold none, or it is code inside a text. */
const fence = /^(?:[ \t]*>)*[ \t]*(`{3,}(?!.*`)|~{3,})/;
