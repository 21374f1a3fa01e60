import { type Codec, type Codecs, Misfit } from '@quavella/qutils/codecs'
import { encodeJson, type Json } from '@quavella/qutils/json'
import type { ParameterOf } from './pathTo.ts'

/** Says in a type what a call answers; there is nothing to it at run time. */
export interface Answers<Answer> {
  readonly answer?: Answer
}
export const answers = <Answer>(): Answers<Answer> => ({})

/** Answered when nothing is to be told: `{}`. */
export type Done = Readonly<Record<string, never>>

/** Answers something other than JSON: a picture, a recording. */
export interface Content {
  readonly isContent: true
}

/**
 * A request, in one row for both sides. The app sends it by `ask(folderCalls.create, { name }, folderDto)`, the
 * service answers it by `answer(folderCalls.create, async ({ name }, { user }) => …)`.
 */
export interface Call<Fields extends Codecs, Answer, Path extends string = string> extends Answers<Answer> {
  readonly method: 'GET' | 'POST' | 'PUT' | 'DELETE'
  /** ":name" stands for the field of that name. */
  readonly path: Path
  /** Where the other fields stand. Only a form in parts may hold files. */
  readonly sends: 'query' | 'json' | 'form' | 'parts'
  readonly fields: Fields
}

/** A file in a form. */
export const file: Codec<Blob> = {
  write: (blob) => blob as never,
  read(part: unknown) {
    if (part instanceof Blob) return part
    throw new Misfit('a file', 'Not a file')
  },
}

/** Paths, queries and forms hold only texts: any other value stands there in its JSON form. */
const inText = <Value>(codec: Codec<Value>): Codec<Value> => ({
  write(value) {
    const json = codec.write(value)
    return typeof json === 'string' ? json : encodeJson(json)
  },
  read(json) {
    try {
      return codec.read(json)
    } catch (error) {
      const decoded = typeof json === 'string' ? decode(json) : undefined
      if (decoded === undefined) throw error
      return codec.read(decoded)
    }
  },
})

function decode(text: string): Json | undefined {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** The names of the places in a path. */
export const placesIn = (path: string): ReadonlySet<string> => new Set(path.match(/(?<=:)\w+/g))

type FieldsOf<Path extends string> = Codecs &
  Readonly<Record<ParameterOf<Path>, Codec<string> | Codec<number>>>

const calling =
  (method: Call<Codecs, unknown>['method'], sends: Call<Codecs, unknown>['sends']) =>
  <const Path extends string, Fields extends FieldsOf<Path>, Answer = Done>(
    path: Path,
    fields: Fields,
    _answers?: Answers<Answer>,
  ): Call<Fields, Answer, Path> => {
    const places = placesIn(path)
    const travelling = Object.entries(fields).map(([name, codec]) => {
      const isText = codec !== file && (sends !== 'json' || places.has(name))
      return [name, isText ? inText(codec) : codec] as const
    })
    return { method, path, sends, fields: Object.fromEntries(travelling) as Fields }
  }

export const get = calling('GET', 'query')
export const post = calling('POST', 'json')
export const postQuery = calling('POST', 'query')
export const postForm = calling('POST', 'form')
export const postParts = calling('POST', 'parts')
export const put = calling('PUT', 'json')
export const putQuery = calling('PUT', 'query')
export const remove = calling('DELETE', 'query')
