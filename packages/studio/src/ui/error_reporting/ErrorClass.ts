/*
 * Sorts a caught value into one of six classes, each with a title and a message for the user. The
 * checks run from the particular to the general: the first that fits decides, and what fits none
 * is generic.
 */
import { isDeviceFull } from '@quavella/acp/storage/StorageApi'
import { NothingKeptError } from '@quavella/acp_platform/openStoredFile'
import { ApiException, LoginRequiredException } from '@quavella/qapirequest/ApiException'
import { OfflineException, RemoteException } from '@quavella/qapirequest/RemoteException'
import { t } from '../../i18n/strings.ts'

/** In the language that the app has when somebody reads it. */
const describe = (title: () => string, message: () => string) => ({
  get userFacingShortDescription() {
    return title()
  },
  get userFacingDescription() {
    return message()
  },
})

/** What a user can make of an error. */
export const ErrorClass = {
  generic: describe(
    () => t.app.errorGenericTitle,
    () => t.app.errorGenericMessage,
  ),
  noNetwork: describe(
    () => t.app.errorNoNetworkTitle,
    () => t.app.errorNoNetworkMessage,
  ),
  noService: describe(
    () => t.app.errorNoServiceTitle,
    () => t.app.errorNoServiceMessage,
  ),
  loggedOut: describe(
    () => t.app.errorLoggedOutTitle,
    () => t.app.errorLoggedOutMessage,
  ),
  deviceFull: describe(
    () => t.app.errorDeviceFullTitle,
    () => t.app.errorDeviceFullMessage,
  ),
  nothingKept: describe(
    () => t.app.errorNothingKeptTitle,
    () => t.app.errorNothingKeptMessage,
  ),

  // Answers one of the shared objects above and not a copy, so that callers can compare by
  // identity, as tellFailure does with loggedOut.
  fromError(error: unknown) {
    if (error instanceof NothingKeptError) return ErrorClass.nothingKept
    if (isDeviceFull(error)) return ErrorClass.deviceFull
    // Asked before the status codes, so that an ended session is told as such whatever its code.
    if (error instanceof LoginRequiredException) return ErrorClass.loggedOut
    const isFailedCall = error instanceof ApiException || error instanceof RemoteException
    // A failed call with 503 ends here; one with 404 goes on and becomes generic.
    if (isFailedCall && error.statusCode >= 500) return ErrorClass.noService
    // A failed call with status 0 counts as a missing network even when it is no OfflineException.
    const isOffline = error instanceof OfflineException || (isFailedCall && error.statusCode === 0)
    return isOffline ? ErrorClass.noNetwork : ErrorClass.generic
  },
}
