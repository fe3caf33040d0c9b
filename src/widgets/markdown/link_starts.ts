/**
 * Tells where in a text a bare web or mail address can begin. Runs of characters are read once and remembered,
 * so that asking at every place of a text, as the parser does, takes time in proportion to its length.
 */
export class LinkStarts {
  readonly #source: string;
  #localStart = 0;
  #localEnd = 0;
  #mailFollows = false;
  #chainStart = 0;
  #chainEnd = 0;
  #lastGood = -1;

  constructor(source: string) {
    this.#source = source;
  }

  canStart(at: number): boolean {
    const mail = this.#mailAt(at);
    const prefix = prefixLength(this.#source, at);
    if (prefix === 0) return mail;
    const web = this.#domainAt(at + prefix);
    return isBoundary(this.#source, at) ? web || mail : mail && !web;
  }

  #mailAt(at: number): boolean {
    if (at >= this.#localStart && at < this.#localEnd) return this.#mailFollows;
    let end = at;
    while (isLocal(this.#source.charCodeAt(end))) end++;
    if (end === at) return false;
    this.#localStart = at;
    this.#localEnd = end;
    this.#mailFollows = this.#source[end] === '@' && isMailDomain(this.#source, end + 1);
    return this.#mailFollows;
  }

  #domainAt(at: number): boolean {
    const known =
      at === this.#chainStart ||
      (at > this.#chainStart && at < this.#chainEnd && this.#source[at - 1] === '.');
    if (!known || at >= this.#chainEnd) this.#readChain(at);
    return this.#lastGood >= at;
  }

  /** Finds the last label that can stand before the top-level one: no "_" in it, and another one after it. */
  #readChain(start: number): void {
    const source = this.#source;
    this.#chainStart = start;
    this.#lastGood = -1;
    let at = start;
    for (;;) {
      const label = at;
      let plain = true;
      while (isDomain(source.charCodeAt(at))) {
        if (source[at] === '_') plain = false;
        at++;
      }
      if (at === label || source[at] !== '.') break;
      at++;
      const following = source.charCodeAt(at);
      if (plain && isDomain(following) && following !== underscore) this.#lastGood = label;
    }
    this.#chainEnd = at;
  }
}

/** A web address begins a word; this is what may stand before it. */
export function isBoundary(source: string, at: number): boolean {
  return at === 0 || '\n *_~(>'.includes(source.charAt(at - 1));
}

function isWordCharacter(code: number): boolean {
  return (code >= 48 && code <= 57) || (code >= 65 && code <= 90) || (code >= 97 && code <= 122);
}

const underscore = 95;
const prefixes = ['http://', 'https://', 'ftp://', 'www.'];

function prefixLength(source: string, at: number): number {
  // Only h, f and w begin a prefix; most letters end here.
  const first = source.charCodeAt(at) | 32;
  if (first !== 104 && first !== 102 && first !== 119) return 0;
  const start = source.slice(at, at + 8).toLowerCase();
  return prefixes.find((prefix) => start.startsWith(prefix))?.length ?? 0;
}

/** Whether the last label that holds a letter or digit, of two at least, also ends with one. */
function isMailDomain(source: string, start: number): boolean {
  let good = false;
  let at = start;
  for (;;) {
    const label = at;
    let hasWord = false;
    while (isDomain(source.charCodeAt(at))) {
      if (isWordCharacter(source.charCodeAt(at))) hasWord = true;
      at++;
    }
    if (at === label) return good;
    if (label > start && hasWord) good = isWordCharacter(source.charCodeAt(at - 1));
    if (source[at] !== '.') return good;
    at++;
  }
}

function isDomain(code: number): boolean {
  return isWordCharacter(code) || code === 45 || code === underscore;
}

function isLocal(code: number): boolean {
  return isDomain(code) || code === 46 || code === 43;
}
