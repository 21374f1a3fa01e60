import { ApiException } from '@quavella/qapirequest/ApiException'
import { RemoteException } from '@quavella/qapirequest/RemoteException'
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

  fromError(error: unknown) {
    const isFailedCall = error instanceof ApiException || error instanceof RemoteException
    return isFailedCall && error.statusCode === 0 ? ErrorClass.noNetwork : ErrorClass.generic
  },
}
