import { isDeviceFull } from '@quavella/acp/storage/StorageApi'
import { ApiException, LoginRequiredException } from '@quavella/qapirequest/ApiException'
import { OfflineException, RemoteException } from '@quavella/qapirequest/RemoteException'
import { t } from '../../i18n/strings.ts'

/** What a user can make of an error. */
export const ErrorClass = {
  generic: {
    get userFacingShortDescription() {
      return t.app.errorGenericTitle
    },
    get userFacingDescription() {
      return t.app.errorGenericMessage
    },
  },
  noNetwork: {
    get userFacingShortDescription() {
      return t.app.errorNoNetworkTitle
    },
    get userFacingDescription() {
      return t.app.errorNoNetworkMessage
    },
  },
  noService: {
    get userFacingShortDescription() {
      return t.app.errorNoServiceTitle
    },
    get userFacingDescription() {
      return t.app.errorNoServiceMessage
    },
  },
  loggedOut: {
    get userFacingShortDescription() {
      return t.app.errorLoggedOutTitle
    },
    get userFacingDescription() {
      return t.app.errorLoggedOutMessage
    },
  },
  deviceFull: {
    get userFacingShortDescription() {
      return t.app.errorDeviceFullTitle
    },
    get userFacingDescription() {
      return t.app.errorDeviceFullMessage
    },
  },

  fromError(error: unknown) {
    if (isDeviceFull(error)) return ErrorClass.deviceFull
    if (error instanceof LoginRequiredException) return ErrorClass.loggedOut
    const isFailedCall = error instanceof ApiException || error instanceof RemoteException
    if (isFailedCall && error.statusCode >= 500) return ErrorClass.noService
    const isOffline = error instanceof OfflineException || (isFailedCall && error.statusCode === 0)
    return isOffline ? ErrorClass.noNetwork : ErrorClass.generic
  },
}
