/** The first character of each pinyin initial in collation order; what sorts before one belongs to the last. */
const FIRST_OF_LETTER = '阿八嚓哒妸发旮哈讥咔垃妈拿哦啪期然撒塌挖昔压匝';
const LETTERS = 'ABCDEFGHJKLMNOPQRSTWXYZ';
const collator = new Intl.Collator('zh-Hans-CN');

/** The letter under which a name stands in a list: of its pinyin, or "#". */
export function initialOf(name: string): string {
  const first = name.trim().charAt(0);
  if (/[a-z]/i.test(first)) return first.toUpperCase();
  if (!/\p{Script=Han}/u.test(first)) return '#';
  let letter = '#';
  for (const [index, boundary] of [...FIRST_OF_LETTER].entries()) {
    if (collator.compare(first, boundary) < 0) break;
    letter = LETTERS[index] ?? '#';
  }
  return letter;
}

/** Letters in order, "#" last. */
export const letterRank = (letter: string) => (letter === '#' ? 99 : letter.charCodeAt(0) - 65);
