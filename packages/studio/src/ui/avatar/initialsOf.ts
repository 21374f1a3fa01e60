/** The first letters of the first and the last name, "??" without any. */
export function initialsOf(name: string): string {
  const [first = '', ...others] = name.trim().split(' ')
  const letters = [first, others.at(-1) ?? ''].map((word) => Array.from(word)[0] ?? '')
  return letters.join('').toUpperCase() || '??'
}
