import { object } from '@quavella/qutils/codecs'
import { isObject, type Json, type JsonObject } from '@quavella/qutils/json'
import { apiKeyHeader, appServiceCalls } from '@quavella/qv_api_client/contract/appServices'
import { ServiceApi } from '@quavella/qv_api_client/ServiceApi'

/** Switches of features, as the service sets them for the user. */
export class FidelioSdk extends ServiceApi {
  private flags: JsonObject = {}

  /** The context says for whom the flags are to hold. Until they have come, those from before do. */
  async fetchAndActivate(apiKey: string, context: JsonObject): Promise<void> {
    const headers = { [apiKeyHeader]: apiKey }
    this.flags = await this.ask(appServiceCalls.flags, { context }, object, { headers, idempotent: true })
  }

  /** A key is the name of a flag and the path of a property: "jam.enabled". What is missing is off. */
  getBool(key: string): boolean {
    let found: Json | undefined = this.flags
    for (const name of key.split('.')) if (isObject(found)) found = found[name]
    if (found === undefined) return false
    if (typeof found !== 'boolean') throw new TypeError(`The flag ${key} is neither on nor off`)
    return found
  }
}
