/** Something that the person who starts the service has to put right; its message says what. */
export class SetupError extends Error {}

/** Does what a wrong setup may prevent. Then it says what is wrong, and the process ends. */
export async function orExplain<Result>(work: () => Result | Promise<Result>): Promise<Result> {
  try {
    return await work()
  } catch (error) {
    if (!(error instanceof SetupError)) throw error
    console.error(error.message)
    process.exit(1)
  }
}
