import workshopUrl from '@quavella/engine/hosts/workshopWorker?worker&url'
import { Logger } from '@quavella/qlogger/Logger'

const logger = new Logger('BrowserEngineHost')

/** Starts the thread in which a live engine has its effects prepared. Gives the way to end it. */
export function openWorkshop({ context, port: engine }: AudioWorkletNode): () => void {
  const worker = new Worker(workshopUrl, { type: 'module' })
  const { port1, port2 } = new MessageChannel()
  worker.addEventListener('error', ({ message }) => {
    logger.error('Effects are made in the audio thread from now on', message)
    engine.postMessage({ type: 'Workshop' })
  })
  worker.postMessage({ sampleRate: context.sampleRate, port: port1 }, [port1])
  engine.postMessage({ type: 'Workshop', port: port2 }, [port2])
  return () => worker.terminate()
}
