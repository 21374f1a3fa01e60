/** Wraps something thrown that is no error. */
class UnknownError extends Error {
  override readonly name = 'UnknownError'
  readonly thrown: unknown

  constructor(thrown: unknown) {
    super(String(thrown))
    this.thrown = thrown
  }
}

export const toError = (thrown: unknown): Error =>
  thrown instanceof Error ? thrown : new UnknownError(thrown)
