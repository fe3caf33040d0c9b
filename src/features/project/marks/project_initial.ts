/** The first letter or digit of the name. */
export function initialOf(name: string): string {
  const [initial = ''] = /[\p{L}\p{N}]/u.exec(name) ?? [];
  return /[a-z]/.test(initial) ? initial.toUpperCase() : initial;
}
