/*
 * Parses a catalogue off the calling thread and posts its lists back in pieces, then a completion
 * message or the error.
 */
import type { ParseAnswer, ParseRequest } from './BackgroundJsonParser.ts'
import { decodeAndParseJson } from './JsonParser.ts'

const pieceLength = 250

const thread = globalThis as unknown as {
  onmessage: (event: { data: ParseRequest }) => void
  postMessage(answer: ParseAnswer): void
}

thread.onmessage = ({ data: { json, converter } }) => {
  try {
    for (const [list, items] of Object.entries(decodeAndParseJson(json, converter))) {
      // 600 items go as 250, 250 and 100; an empty list still posts one empty piece.
      for (let start = 0; start === 0 || start < items.length; start += pieceLength) {
        thread.postMessage({ list, piece: items.slice(start, start + pieceLength) })
      }
    }
    thread.postMessage({ isComplete: true })
  } catch (error) {
    thread.postMessage({ error })
  }
}
