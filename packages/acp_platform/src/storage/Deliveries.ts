import type { StorageKey } from '@quavella/acp/storage/StorageApi'
import type { AudioShape, DeliveryAnswer, DeliveryRequest, DeliveryWork } from './deliveryWorker.ts'
import type { KorvaneIoFileStorage } from './KorvaneIoFileStorage.ts'

interface Delivery {
  readonly key: StorageKey
  readonly addresses: readonly string[]
}

interface Request {
  readonly resolve: (shape: AudioShape | undefined) => void
  /** Hears what each file of a list holds, as soon as it is there. */
  readonly onBrought?: ((index: number, shape: AudioShape) => void) | undefined
}

const toMessage = ({ key, addresses }: Delivery) => ({ key: String(key), addresses })

/** Has audio fetched and stored beside the page: a song may need a thousand files. The worker lasts as long as its work. */
export class Deliveries {
  private readonly storage: KorvaneIoFileStorage
  private worker: Worker | undefined
  private readonly waiting = new Map<number, Request>()
  private lastId = 0

  /** Where the worker puts the files. */
  constructor(storage: KorvaneIoFileStorage) {
    this.storage = storage
  }

  /** A worker takes a while to begin, above all while the page is busy with a song that is being opened. */
  getReady(): Worker {
    this.worker ??= this.open()
    return this.worker
  }

  /** None when the file can't be had this way. */
  async bring(file: Delivery, signal?: AbortSignal): Promise<AudioShape | undefined> {
    const shape = await this.ask({ file: toMessage(file) }, { signal })
    if (shape) await this.storage.note(file.key)
    return shape
  }

  /** When nothing else is to be brought, and in place of the last list. */
  async bringLater(list: readonly Delivery[], onBrought: Request['onBrought']): Promise<void> {
    await this.ask({ list: list.map(toMessage) }, { onBrought })
    await this.storage.lookAgain()
  }

  private ask(
    work: DeliveryWork,
    { signal, onBrought }: Pick<Request, 'onBrought'> & { signal?: AbortSignal | undefined },
  ): Promise<AudioShape | undefined> {
    const worker = this.getReady()
    const id = ++this.lastId
    worker.postMessage({ id, ...work } satisfies DeliveryRequest)
    signal?.addEventListener('abort', () => {
      this.worker?.postMessage({ id, isOver: true } satisfies DeliveryRequest)
    })
    return new Promise((resolve) => this.waiting.set(id, { resolve, onBrought }))
  }

  private open(): Worker {
    const worker = new Worker(new URL('./deliveryWorker.ts', import.meta.url), { type: 'module' })
    worker.onmessage = ({ data: { id, index, shape } }: MessageEvent<DeliveryAnswer>) => {
      const request = this.waiting.get(id)
      if (index !== undefined) {
        if (shape) request?.onBrought?.(index, shape)
        return
      }
      request?.resolve(shape)
      this.waiting.delete(id)
      if (this.waiting.size === 0) this.close()
    }
    // It could not be loaded, as without a connection.
    worker.onerror = () => {
      for (const { resolve } of this.waiting.values()) resolve(undefined)
      this.waiting.clear()
      this.close()
    }
    return worker
  }

  private close(): void {
    this.worker?.terminate()
    this.worker = undefined
  }
}
