import { only } from '@quavella/qutils/codecs'
import { line } from '@quavella/qv_api_client/contract/fields'

/** A page of this service. Browsers would take "//other.example" and "/\other.example" for other sites. */
export const localPath = only(line, 'a path', (text) => /^\/(?![/\\])[^\\\s]*$/.test(text))
