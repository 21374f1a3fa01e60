/*
 * Measures how long a journal of 5,000 entries takes to read, and to read and perform on a fresh
 * store. The entries are made once, in an order in which tracks and regions exist before later
 * entries name them.
 */
import { CombinedMarshaller } from '@quavella/freedux/CombinedMarshaller'
import type { JsonObject } from '@quavella/qutils/json'
import { test } from 'vitest'
import { createProjectStore } from '../testing/projectStore.ts'
import { ProjectManagementSlice } from './ProjectManagementSlice.ts'

const marshaller = new CombinedMarshaller(new ProjectManagementSlice().marshallers)
const channel = (id: string) => ({ type: 'track', id })

/** What an evening in the studio leaves: a few tracks, regions that are recorded, moved and trimmed, and mixing. */
const session: JsonObject[] = Array.from({ length: 5000 }, (_, step): JsonObject => {
  const trackId = `track ${step % 20}`
  // The region changes every 100 steps, so steps 123, 143 and 163 add, move and trim the same
  // "region 3 1".
  const regionId = `region ${step % 20} ${Math.floor(step / 100)}`
  // The first 20 steps add the tracks that all later steps name.
  if (step < 20) {
    return {
      type: 'AddTrack',
      trackId,
      name: '',
      typeCode: 't',
      userInitiated: true,
      transcriptVisible: false,
    }
  }
  switch (Math.floor(step / 20) % 5) {
    case 1:
      return {
        type: 'AddAudioRegion',
        trackId,
        regionId,
        dataStart: 0,
        dataEnd: 2,
        startBeat: step / 5,
        length: 4,
        fadeInBeats: 0,
        fadeOutBeats: 0,
        name: '',
        muted: false,
        data: {
          clientId: regionId,
          blob: { duration: 2, frames: 96_000, sampleRate: 48_000, numberOfChannels: 1 },
        },
      }
    case 2:
      return { type: 'SetRegionStartBeat', trackId, regionId, startBeat: step / 4 }
    case 3:
      return { type: 'SetRegionLength', trackId, regionId, length: 3 }
    case 4:
      return { type: 'SetParam', channelId: channel(trackId), path: 'channelparam.volume', value: -3 }
    default:
      // Since 20 is even, a track gets the same value each time: even ones are soloed, odd ones
      // are not.
      return { type: 'SetTrackSolo', trackId, solo: step % 2 === 0 }
  }
})

test('5,000 journal entries', { timeout: 60_000 }, async ({ bench }) => {
  await bench.compare(
    bench('read (reference)', () => void marshaller.unmarshal(session)),
    bench('read and perform', async () => {
      // A new store for each run keeps the regions of the run before from being there already.
      const store = await createProjectStore()
      for (const command of marshaller.unmarshal(session)) await store.perform(command, 'persist')
    }),
    { time: 500, iterations: 3 },
  )
})
