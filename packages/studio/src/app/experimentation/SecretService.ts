import { HttpClient } from '@quavella/qapirequest/HttpClient'
import { Origins } from '@quavella/qapirequest/Origins'
import { dictionary, text } from '@quavella/qutils/codecs'
import { appServiceCalls } from '@quavella/qv_api_client/contract/appServices'

const secrets = dictionary(dictionary(text))

/** By what this build is known to other services. Everybody can read it, so there is nothing to hide in it. */
export class SecretService {
  /** None when the build has no such key. */
  async get(group: string, key: string): Promise<string | undefined> {
    const url = Origins.web + appServiceCalls.secrets.path
    const { data } = await new HttpClient().request(url, { responseType: 'json', idempotent: true })
    return secrets.read(data)[group]?.[key]
  }
}
