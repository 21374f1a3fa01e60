import { ErrorClass } from './ErrorClass.ts'

interface Messages {
  showSnackBarAndReportError(message: string, error: unknown): void
}

/** Does something that the user has asked for, and tells them when it fails. Answers whether it worked. */
export async function tellFailure(snackBars: Messages, work: () => Promise<unknown>): Promise<boolean> {
  try {
    await work()
    return true
  } catch (error) {
    const errorClass = ErrorClass.fromError(error)
    // Whose session has ended is told so once, and led to the log-in.
    if (errorClass !== ErrorClass.loggedOut)
      snackBars.showSnackBarAndReportError(errorClass.userFacingDescription, error)
    return false
  }
}
