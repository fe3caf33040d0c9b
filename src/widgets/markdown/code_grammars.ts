/*
 * Turns the language name written behind a code fence into the highlighter grammars needed to
 * colour it. A name is matched first against the grammars themselves and then against the other
 * names, and the grammars that the match hands text to are added. All of them are fetched together
 * and returned with the names to register them under. A name without a grammar gives an empty
 * list, while a failed fetch rejects, so the caller can tell the two apart.
 */
import type { LanguageFn } from 'highlight.js';

/**
 * A function and not a promise, so that nothing is fetched until it is called.
 */
type Grammar = () => Promise<{ default: LanguageFn }>;

/** Each grammar is a file of its own, fetched when an answer holds code in its language. */
const grammars: Readonly<Record<string, Grammar>> = {
  // The keys are the names that the grammars are registered under, and both tables below must use
  // them too. All three are typed with plain strings, so a misspelt key passes the type check.
  // This one is also needed by `shell`.
  bash: () => import('highlight.js/lib/languages/bash'),
  c: () => import('highlight.js/lib/languages/c'),
  cmake: () => import('highlight.js/lib/languages/cmake'),
  cpp: () => import('highlight.js/lib/languages/cpp'),
  csharp: () => import('highlight.js/lib/languages/csharp'),
  css: () => import('highlight.js/lib/languages/css'),
  dart: () => import('highlight.js/lib/languages/dart'),
  diff: () => import('highlight.js/lib/languages/diff'),
  dockerfile: () => import('highlight.js/lib/languages/dockerfile'),
  dos: () => import('highlight.js/lib/languages/dos'),
  elixir: () => import('highlight.js/lib/languages/elixir'),
  go: () => import('highlight.js/lib/languages/go'),
  graphql: () => import('highlight.js/lib/languages/graphql'),
  groovy: () => import('highlight.js/lib/languages/groovy'),
  haskell: () => import('highlight.js/lib/languages/haskell'),
  http: () => import('highlight.js/lib/languages/http'),
  ini: () => import('highlight.js/lib/languages/ini'),
  java: () => import('highlight.js/lib/languages/java'),
  javascript: () => import('highlight.js/lib/languages/javascript'),
  json: () => import('highlight.js/lib/languages/json'),
  julia: () => import('highlight.js/lib/languages/julia'),
  kotlin: () => import('highlight.js/lib/languages/kotlin'),
  latex: () => import('highlight.js/lib/languages/latex'),
  less: () => import('highlight.js/lib/languages/less'),
  lua: () => import('highlight.js/lib/languages/lua'),
  makefile: () => import('highlight.js/lib/languages/makefile'),
  markdown: () => import('highlight.js/lib/languages/markdown'),
  matlab: () => import('highlight.js/lib/languages/matlab'),
  nginx: () => import('highlight.js/lib/languages/nginx'),
  objectivec: () => import('highlight.js/lib/languages/objectivec'),
  perl: () => import('highlight.js/lib/languages/perl'),
  php: () => import('highlight.js/lib/languages/php'),
  powershell: () => import('highlight.js/lib/languages/powershell'),
  protobuf: () => import('highlight.js/lib/languages/protobuf'),
  python: () => import('highlight.js/lib/languages/python'),
  r: () => import('highlight.js/lib/languages/r'),
  ruby: () => import('highlight.js/lib/languages/ruby'),
  rust: () => import('highlight.js/lib/languages/rust'),
  scala: () => import('highlight.js/lib/languages/scala'),
  scss: () => import('highlight.js/lib/languages/scss'),
  shell: () => import('highlight.js/lib/languages/shell'),
  sql: () => import('highlight.js/lib/languages/sql'),
  swift: () => import('highlight.js/lib/languages/swift'),
  typescript: () => import('highlight.js/lib/languages/typescript'),
  // Wanted by `markdown` and `php` too, and itself in need of `css` and `javascript`. Without any
  // one of these entries, loading the grammars that name it fails.
  xml: () => import('highlight.js/lib/languages/xml'),
  yaml: () => import('highlight.js/lib/languages/yaml'),
};

/** Names that people and agents write behind a fence, for each grammar that has others than its own. */
const otherNames: Readonly<Record<string, string>> = {
  bash: 'sh zsh',
  c: 'h',
  cpp: 'c++ cc cxx hpp',
  csharp: 'cs c#',
  diff: 'patch',
  dockerfile: 'docker',
  dos: 'bat batch cmd',
  go: 'golang',
  graphql: 'gql',
  groovy: 'gradle',
  haskell: 'hs',
  ini: 'toml properties env conf',
  javascript: 'js jsx mjs cjs node',
  json: 'json5 jsonc jsonl',
  kotlin: 'kt kts',
  latex: 'tex',
  makefile: 'make mk',
  markdown: 'md',
  objectivec: 'objc',
  perl: 'pl',
  powershell: 'ps1 pwsh',
  protobuf: 'proto',
  python: 'py python3',
  ruby: 'rb',
  rust: 'rs',
  shell: 'console shellsession',
  sql: 'mysql pgsql postgresql sqlite',
  typescript: 'ts tsx mts cts',
  xml: 'html svg vue xhtml',
  yaml: 'yml',
};

/** Grammars that another one hands parts of its text to. */
const inner: Readonly<Record<string, readonly string[]>> = {
  markdown: ['xml'],
  php: ['xml'],
  shell: ['bash'],
  xml: ['css', 'javascript'],
};

/** The grammars that colour a language, its own first; none when it is unknown. */
export async function loadGrammars(language: string): Promise<[name: string, LanguageFn][]> {
  // The keys and other names are all in lower case, so `JS` is found as `js`.
  const written = language.toLowerCase();
  // Only own keys count: `constructor`, which every object inherits, must not pass for a language.
  // The other names are compared as whole words, so `py` finds `python` but `pyt` finds nothing.
  const name = Object.hasOwn(grammars, written)
    ? written
    : Object.keys(otherNames).find((key) => otherNames[key]?.split(' ').includes(written));
  // Not an error: the code simply stays without colours.
  if (name === undefined) return [];
  // The language's own grammar must stay first, because the caller highlights with the first name.
  // For `html` this gives `xml`, `css`, `javascript`. Inner grammars are followed one step only:
  // `markdown` brings `xml`, but not the two that `xml` names.
  const names = [name, ...(inner[name] ?? [])];
  // The result keeps the order of the names, whichever file arrives first. One failed fetch
  // rejects the whole, and the caller then leaves the code plain.
  return Promise.all(
    names.map(async (one): Promise<[string, LanguageFn]> => {
      const file = await grammars[one]?.();
      // Reached only when one of the two tables names a grammar that the first table does not
      // have.
      if (!file) throw new Error(`No grammar for ${one}`);
      return [one, file.default];
    }),
  );
}
