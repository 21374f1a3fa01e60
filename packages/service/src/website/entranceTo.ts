/** The address of a page that lets visitors in and then leads them on, if they wanted to go somewhere. */
export const entranceTo = (page: '/login' | '/signup', next: unknown): string =>
  typeof next === 'string' ? `${page}?next=${encodeURIComponent(next)}` : page
