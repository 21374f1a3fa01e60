import type { HttpClient } from '@quavella/qapirequest/HttpClient'
import { integer, list, object, text } from '@quavella/qutils/codecs'
import type * as wire from '../contract/appServices.ts'
import { appServiceCalls } from '../contract/appServices.ts'
import { ServiceApi } from '../ServiceApi.ts'

const toBytes = (characters: string) => Uint8Array.from(characters, (character) => character.charCodeAt(0))
/** Reads the usual form and the one for addresses. */
const decode = (base64: string) => atob(base64.replaceAll('-', '+').replaceAll('_', '/'))
const algorithm = 'RSASSA-PKCS1-v1_5'

export class AuthorizationApi extends ServiceApi {
  private readonly publicKey: string

  /** `publicKey` is the service's, in PEM form: only what bears its signature counts. */
  constructor(client: HttpClient, publicKey: string) {
    super(client)
    this.publicKey = publicKey
  }

  /** What the user holds of these permissions, and until when. Fails unless the service signed the answer. */
  async hasPermissions(permissions: readonly wire.Permission[]): Promise<wire.PermissionClaims> {
    const token = await this.ask(appServiceCalls.permissions, { permissions }, text, { idempotent: true })
    const [header = '', claims = '', signature = ''] = token.split('.')
    const key = await crypto.subtle.importKey(
      'spki',
      toBytes(decode(this.publicKey.replaceAll(/-----.*?-----|\s/g, ''))),
      { name: algorithm, hash: 'SHA-256' },
      false,
      ['verify'],
    )
    const signed = toBytes(`${header}.${claims}`)
    if (!(await crypto.subtle.verify(algorithm, key, toBytes(decode(signature)), signed))) {
      throw new Error('The permissions are not signed by the service')
    }
    const { userId, permissions: held, exp } = object.read(JSON.parse(decode(claims)))
    return {
      userId: integer.read(userId),
      permissions: list(text).read(held) as readonly wire.Permission[],
      exp: integer.read(exp),
    }
  }
}
