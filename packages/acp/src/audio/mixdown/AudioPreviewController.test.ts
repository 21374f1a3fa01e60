/*
 * Exercises previews, the rendering and storing of a mixdown, and the finishing of a mix. The
 * first two tests reach the controller through a test store, which also records what was saved.
 * The others feed small handmade pieces straight into finishMixdown, with samples simple enough to
 * work out the expected peaks and fades by hand.
 */
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { Project } from '@quavella/qproject/project/Project'
import { from, lastValueFrom, throwError, toArray } from 'rxjs'
import { expect, test } from 'vitest'
import { createAudioStore } from '../../testing/audioStore.ts'
import { AudioPreviewController } from './AudioPreviewController.ts'
import { finishMixdown } from './finishMixdown.ts'

async function open() {
  const { slice, saved } = await createAudioStore(Project.empty)
  return { saved, controller: slice.getController(AudioPreviewController) as AudioPreviewController }
}

test('each preview plays once at a time', async () => {
  const { controller } = await open()
  // 10 frames at 10 Hz make the 1 second that the preview gives as its duration.
  const blob = BufferAudioBlob.create(10, 1, 10)
  const preview = { id: 'a', blob, duration: 1, startBeat: 0, loop: true, followTransport: false }
  expect((await controller.startPreview(preview)).value.playing).toBe(true)
  await expect(controller.startPreview(preview)).rejects.toThrow('Preview is already playing')
  await controller.stopPreview('a')
  await expect(controller.stopPreview('a')).rejects.toThrow('Preview is not playing')
})

test('a mixdown is rendered in pieces and kept in one', async () => {
  const { controller, saved } = await open()
  const progress: number[] = []
  const events = controller.renderProjectMixdown({
    project: Project.empty,
    sampleRate: 48000,
    channels: 2,
    schedulingStartSeconds: 1,
    schedulingEndSeconds: 2,
    normalize: false,
    fade: false,
    tapPoint: 'postMaster',
    onProgress: (value) => progress.push(value),
  })
  // toArray waits for the stream to complete, so the progress list is final when it is compared.
  const pieces = await lastValueFrom(events.pipe(toArray()))
  expect([pieces.length, progress]).toEqual([3, [1]])

  const options = { resourceId: 'mix', projectId: 'p', sampleRate: 48000 }
  // The chunks are bare channel arrays; the sample rate comes from the options. The three pieces
  // join to 48000 frames, the one second from 1 to 2.
  const stored = await controller.storeAudioStream(options, from(pieces.map(({ blob }) => blob.channels)))
  expect(stored).toMatchObject({ frames: 48000, numberOfChannels: 2 })
  expect(saved.get('p/mix')).toBe(stored)

  // The stream fails before it gives a chunk. The error must reach the caller, and the map must
  // still hold just the mix saved above.
  const broken = throwError(() => new Error('Broken'))
  await expect(controller.storeAudioStream({ ...options, resourceId: 'b' }, broken)).rejects.toThrow('Broken')
  expect(saved.size).toBe(1)
})

const decibels = (level: number) => 10 ** (level / 20)

test.each([
  ['a usual one comes to -1 dB', -3, -1],
  ['a quiet one stays', -35, -35],
])('the peak of a mix: %s', async (_, level, expected) => {
  // The loudest sample is negative and the second channel silent, so the peak has to be an
  // absolute value across channels. From -3 dB (0.708) to -1 dB (0.891) the factor is about 1.26;
  // -35 dB lies under the -30 dB limit and gets none.
  const blob = new BufferAudioBlob([Float32Array.of(0, -decibels(level)), new Float32Array(2)], 48000)
  await lastValueFrom(finishMixdown(from([{ blob, duration: 0 }]), { normalize: true, fade: false }))
  // Looks at the input blob, not at the result, so a single piece has to be changed in place.
  expect(blob.channels[0]?.[1]).toBeCloseTo(-decibels(expected), 6)
})

test('a mix is faded over 10 ms at its ends', async () => {
  const piece = () => ({ blob: new BufferAudioBlob([new Float32Array(1000).fill(1)], 48000), duration: 1 })
  const finished = finishMixdown(from([piece(), piece()]), { normalize: false, fade: true })
  const [samples] = (await lastValueFrom(finished)).blob.channels
  // Two pieces of 1000 frames join to 2000. 10 ms at 48000 Hz are 480 frames, so the fades cover 0
  // to 479 and 1520 to 1999, and the seam at 1000 is untouched.
  expect([0, 479, 480, 1519, 1520, 1999].map((index) => samples?.[index])).toEqual([0, 1, 1, 1, 1, 0])
  expect(samples?.[240]).toBeCloseTo(240 / 479, 6)

  // A stream without pieces is an error, not an empty mix.
  const none = finishMixdown(from([]), { normalize: true, fade: true })
  await expect(lastValueFrom(none)).rejects.toThrow('No ProjectMixdownEvents produced')
})
