/*
 * Measures how long blocks take to render while one track keeps getting new effects and a worker
 * prepares their parts. After a rehearsal, blocks are rendered at the pace of real time, and the
 * durations go to the parent thread. `browse` never awaits, so its event loop stands still and
 * messages from the worker are fetched by hand between blocks.
 */
import { MessageChannel, parentPort, receiveMessageOnPort, Worker } from 'node:worker_threads'
import type { FlatInsert } from '@quavella/korvane_flat/FlatProject'
import { effectTypes } from '../effects/effectTypes.ts'
import { WorkshopSupplier } from '../effects/Supplier.ts'
import { rehearse } from '../runtime/rehearse.ts'
import { audioRegion, channel, EngineRun, sampleRate, sine, unity } from './EngineRun.ts'

const presets = 60
const effectsEach = 6
const blocksBetween = 60
/**
 * Milliseconds that a block of 128 frames lasts: about 2.67 at 48000 frames a second.
 */
const realTime = (1000 * 128) / sampleRate
// Like a live host it needs no new memory from block to block.
const nothing = new Int32Array(new SharedArrayBuffer(4))
const left = new Float32Array(128)
const right = new Float32Array(128)

/** Somebody tries one preset after the other while eight tracks play. Gives the milliseconds of every block. */
function browse(): Float64Array {
  const { port1: port, port2: theirs } = new MessageChannel()
  const workshop = new Worker(new URL('./workshopThread.ts', import.meta.url), {
    workerData: { sampleRate, port: theirs },
    transferList: [theirs],
  })
  const supplier = new WorkshopSupplier()
  const receive = () => {
    for (let parts = receiveMessageOnPort(port); parts; parts = receiveMessageOnPort(port))
      supplier.receive(parts.message)
  }
  const waitUntil = (time: number) => {
    // The waited-for value stays 0, so the wait ends by its timeout. A time already past returns
    // at once.
    const rest = time - performance.now()
    if (rest > 0) Atomics.wait(nothing, 0, 0, rest)
  }
  supplier.connect((order) => port.postMessage(order))
  let rehearsed = performance.now()
  rehearse(sampleRate, supplier, (play) => {
    play()
    rehearsed = performance.now()
  })
  // Each rehearsed play sets `rehearsed` anew, so this ends once a full second has passed without
  // one.
  while (performance.now() < rehearsed + 1000) {
    waitUntil(performance.now() + realTime)
    receive()
  }

  const run = new EngineRun({ effects: supplier })
  run.audio(1, [sine(440, 4 * sampleRate), sine(550, 4 * sampleRate)])
  const region = audioRegion({ dataEnd: 4, length: 2 ** 53 })
  run.open(Array.from({ length: 8 }, () => ({ channel: channel(unity), audioRegions: [region] })))
  run.ask({ type: 'TransportPlay', runtime: 1 })

  const names = [...effectTypes.keys()]
  let lastId = 0
  const choose = () => {
    const inserts = Array.from({ length: effectsEach }, (): FlatInsert => {
      // Ids go on rising across presets, so no insert keeps an earlier id. Steps of 29 scatter the
      // choice: of 40 names, ids 1, 2 and 3 would take places 29, 18 and 7.
      const id = ++lastId
      return { id, name: names[(id * 29) % names.length] as string, controls: { type: id % 11 } }
    })
    run.ask({
      type: 'ProjectChange',
      runtime: 1,
      difference: { tracks: [{ id: 1, channel: { inserts } }] },
    })
  }

  const start = performance.now()
  const times = new Float64Array(presets * blocksBetween)
  for (let block = 0; block < times.length; block++) {
    // Counted from the start and not from the last block, so after a slow block the next ones
    // follow without waiting until the lateness is made up.
    waitUntil(start + block * realTime)
    const begun = performance.now()
    if (block % blocksBetween === 0) choose()
    receive()
    run.renderBlock(left, right)
    times[block] = performance.now() - begun
  }
  void workshop.terminate()
  return times
}

// On the main thread `parentPort` is null, and then `browse` is not called either.
parentPort?.postMessage(browse())
