import { KeyMap } from '@quavella/qkeymap/KeyMap'
import type { NonLoadedKeyMap } from '@quavella/qproject/instruments/KeyMapResource'
import { encodeJson } from '@quavella/qutils/json'

const texts = new WeakMap<KeyMap, string>()

/**
 * A key map as the engine reads it, "" without one. Each sample names its audio by its file, also while that is
 * missing, so that the text stays the same as the samples come in.
 */
export function keyMapText(keymap: KeyMap | NonLoadedKeyMap): string {
  if (!(keymap instanceof KeyMap)) return ''
  const known = texts.get(keymap)
  if (known !== undefined) return known
  const samples = keymap.samples.map((sample) => ({
    ...sample.toJson(),
    engineData: { filePath: sample.file },
  }))
  const text = encodeJson({ ...keymap.toJson(), samples })
  texts.set(keymap, text)
  return text
}
