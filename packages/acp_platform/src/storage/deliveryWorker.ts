import { StorageKey } from '@quavella/acp/storage/StorageApi'
import { pause } from '@quavella/qutils/pause'
import { AudioFileHeader } from '../audio_files/AudioFileHeader.ts'
import { instrumentFolder, KorvaneIoFileStorage } from './KorvaneIoFileStorage.ts'

/** Audio that is to lie on the device under the text of a key. The addresses are tried in their order. */
interface Delivery {
  readonly key: string
  readonly addresses: readonly string[]
}

/** One file is fetched at once. A list waits until no such file is on its way, and ends the list before it. */
export type DeliveryWork = { readonly file: Delivery } | { readonly list: readonly Delivery[] }
/** Nobody needs the file any more once its request is over. */
export type DeliveryRequest = { readonly id: number } & (DeliveryWork | { readonly isOver: true })

export type AudioShape = Pick<AudioFileHeader, 'duration' | 'frames' | 'sampleRate' | 'numberOfChannels'>

/** Tells what lies there now. */
export interface DeliveryAnswer {
  readonly id: number
  readonly shape?: AudioShape | undefined
  /** Which file of a list that is, as long as the list goes on. */
  readonly index?: number
}

const longestRequest = 60_000

const files = new KorvaneIoFileStorage(instrumentFolder)
/** The files that are fetched at once, by their requests. */
const urgent = new Map<number, AbortController>()
let latestList = new AbortController()

addEventListener('message', async ({ data }: MessageEvent<DeliveryRequest>) => {
  const { id } = data
  if ('isOver' in data) {
    urgent.get(id)?.abort()
    return
  }
  const shape = 'file' in data ? await bringUrgently(id, data.file) : await bringList(id, data.list)
  postMessage({ id, shape } satisfies DeliveryAnswer)
})

async function bringUrgently(id: number, file: Delivery): Promise<AudioShape | undefined> {
  const stop = new AbortController()
  urgent.set(id, stop)
  try {
    return await bring(file, stop.signal)
  } catch {
    // Whoever needs it tries by themselves, and learns the reason.
    return undefined
  } finally {
    urgent.delete(id)
  }
}

async function bringList(id: number, list: readonly Delivery[]): Promise<undefined> {
  latestList.abort()
  latestList = new AbortController()
  const { signal } = latestList
  for (const [index, file] of list.entries()) {
    while (urgent.size > 0) await pause(100)
    if (signal.aborted) return
    if ((await files.readKeys()).has(file.key)) continue
    const shape = await bring(file, signal).catch(() => undefined)
    if (shape) postMessage({ id, index, shape } satisfies DeliveryAnswer)
    // There may be no connection, and then there is no use in the others either.
    else if (!navigator.onLine) return
  }
}

async function bring({ key: name, addresses }: Delivery, signal: AbortSignal): Promise<AudioShape> {
  const key = new StorageKey(...name.split('/'))
  const present = (await files.readKeys()).has(name) ? await files.read(key) : undefined
  if (present) return readShape(present)
  for (const address of addresses) {
    const found = await fetchAudio(address, signal).catch(() => undefined)
    if (!found) continue
    await files.write(key, found.file)
    return found.shape
  }
  throw new Error(`Nobody has ${name}`)
}

async function readShape(file: Blob): Promise<AudioShape> {
  const { duration, frames, sampleRate, numberOfChannels } = await AudioFileHeader.read(file)
  return { duration, frames, sampleRate, numberOfChannels }
}

/** Anything may answer there. */
async function fetchAudio(address: string, signal: AbortSignal) {
  const response = await fetch(address, {
    signal: AbortSignal.any([signal, AbortSignal.timeout(longestRequest)]),
  })
  if (!response.ok) throw new Error(`${address} answers ${response.status}`)
  const file = await response.blob()
  return { file, shape: await readShape(file) }
}
