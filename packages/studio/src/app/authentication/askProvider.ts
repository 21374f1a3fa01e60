import { Origins } from '@quavella/qapirequest/Origins'
import { text } from '@quavella/qutils/codecs'
import { isObject, type JsonObject } from '@quavella/qutils/json'
import type { ProviderClient } from '@quavella/qv_api_client/contract/appServices'
import type { SigninProvider } from '@quavella/qv_api_client/contract/fields'
import type { ProviderCredential } from '../../ui/router/RouteExtras.ts'

interface Way {
  /** The page of the service to which the provider returns. */
  readonly returnPath: string
  readonly responseType: string
  readonly scope: string
  /** Under which names it grants what signs in, and what the account is known by. */
  readonly token: string
  readonly userReference: string
}

const googleScope = 'https://www.googleapis.com/auth/userinfo'

const ways: Readonly<Record<SigninProvider, Way>> = {
  googleplus: {
    returnPath: '/signin/return',
    responseType: 'token',
    scope: `${googleScope}.profile ${googleScope}.email`,
    token: 'access_token',
    userReference: 'user_id',
  },
  facebook: {
    returnPath: '/signin/return',
    responseType: 'token',
    scope: 'public_profile,email',
    token: 'access_token',
    userReference: 'user_id',
  },
  apple: {
    returnPath: '/apple-id-callback/',
    responseType: 'code id_token',
    scope: 'email name',
    token: 'code',
    userReference: 'id_token',
  },
  microsoft: {
    returnPath: '/msconnect/login',
    responseType: 'code',
    scope: 'openid profile offline_access',
    token: 'code',
    userReference: 'code',
  },
}

/** Lets somebody sign in at a provider, in a window of its own. None when they close it or refuse. */
export async function askProvider(
  provider: SigninProvider,
  { clientId, authorizeUrl }: ProviderClient,
): Promise<ProviderCredential | undefined> {
  const { returnPath, responseType, scope, token, userReference } = ways[provider]
  // Shows that an answer belongs to this question, and not to one that a stranger has asked.
  const state = crypto.randomUUID()
  const address = new URL(authorizeUrl)
  const question = {
    client_id: clientId,
    redirect_uri: Origins.web + returnPath,
    response_type: responseType,
    scope,
    state,
  }
  for (const [name, value] of Object.entries(question)) address.searchParams.set(name, value)
  const popup = open(address, '', 'popup,width=480,height=720')
  if (!popup) throw new Error('The browser opened no window for the sign-in')

  const grant = await hearFrom(popup, state)
  if (!grant || 'error' in grant) return undefined
  return { provider, token: text.read(grant[token]), userReference: text.read(grant[userReference]) }
}

/** The answer of the question's own window; none when it is closed without one. */
async function hearFrom(popup: Window, state: string): Promise<JsonObject | undefined> {
  const { promise, resolve } = Promise.withResolvers<JsonObject | undefined>()
  const hear = ({ data }: MessageEvent) => {
    if (data?.source !== 'signin' || !isObject(data.params)) return
    if (data.params.state === state) resolve(data.params)
  }
  const listen = (event: MessageEvent) => {
    if (event.origin === Origins.web && event.source === popup) hear(event)
  }
  addEventListener('message', listen)
  // Some providers' pages part the window from this one. It answers by this way then, and seems closed from here while
  // somebody is still busy in it.
  const channel = new BroadcastChannel('signin')
  channel.addEventListener('message', hear)
  // The window closes itself right after its answer, which may still be on its way.
  const watch = setInterval(() => popup.closed && document.hasFocus() && setTimeout(resolve, 500), 500)
  try {
    return await promise
  } finally {
    removeEventListener('message', listen)
    channel.close()
    clearInterval(watch)
    popup.close()
  }
}
