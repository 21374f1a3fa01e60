/** Where the service answers, without closing slashes. The entry point fills this in before the first request. */
export const Origins = {
  web: '',
  /** Published content; needs no session. */
  static: '',
  /** Takes uploads. */
  storage: '',
}
