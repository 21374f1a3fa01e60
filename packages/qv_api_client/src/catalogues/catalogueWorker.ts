import type { ParseRequest } from './BackgroundJsonParser.ts'
import { decodeAndParseJson } from './JsonParser.ts'

const thread = globalThis as unknown as {
  onmessage: (event: { data: ParseRequest }) => void
  postMessage(answer: { result: unknown } | { error: unknown }): void
}

thread.onmessage = ({ data: { json, converter } }) => {
  try {
    thread.postMessage({ result: decodeAndParseJson(json, converter) })
  } catch (error) {
    thread.postMessage({ error })
  }
}
