import { existsSync } from 'node:fs'
import { rename, rm, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { encoders } from '@quavella/acp_platform/audio_files/encoders'
import { OutputGuard } from '@quavella/engine/dsp/dynamics/OutputGuard'
import { limiterLatency } from '@quavella/engine/dsp/dynamics/PeakLimiter'
import type { DecodedAudio } from '@quavella/korvane_audio_api/EngineHost'
import { renderProjectMixdown } from '@quavella/korvane_audio_api/mixdown/renderProjectMixdown'
import { NodeEngineHost } from '@quavella/korvane_audio_api/NodeEngineHost'
import type { Project } from '@quavella/qproject/project/Project'
import { openSound } from '../sound/soundFiles.ts'
import { checkSpace } from '../storage/checkSpace.ts'
import { mostFrames, WavFile } from './WavFile.ts'

const sampleRate = 48000
const quantum = 128
/** Of all files of a mix together, for each second. */
const bytesPerSecond = 350_000

type Stereo = readonly [Float32Array, Float32Array]

/**
 * Writes the files of a mix; once the WAV file is there, all are. What people are listening to already stays as it is.
 * Gives its duration in seconds.
 */
export async function renderMix(
  project: Project,
  path: string,
  mp3Quality?: Parameters<typeof encoders.mp3>[1],
): Promise<number> {
  const draft = `${path}.wav.part`
  const written: string[] = []
  try {
    const frames = await renderWav(project, draft)
    const write = async (file: string, encode: (sound: DecodedAudio) => Promise<Blob>) => {
      written.push(file)
      await writeLasting(file, await encode(await openSound(draft)))
    }
    await write(`${path}.ogg`, encoders.ogg)
    if (!existsSync(`${path}.mp3`)) await write(`${path}.mp3`, (sound) => encoders.mp3(sound, mp3Quality))
    await rename(draft, `${path}.wav`)
    return frames / sampleRate
  } catch (error) {
    for (const file of [draft, ...written]) await rm(file, { force: true })
    throw error
  }
}

async function writeLasting(path: string, content: Blob) {
  checkSpace(dirname(path), content.size)
  await writeFile(path, content.stream(), { mode: 0o600, flush: true })
}

/** From the start, with the pickup, to the end of the last region, and what rings on after it. Gives the number of frames. */
async function renderWav(project: Project, path: string): Promise<number> {
  const regions = project.tracks.values.flatMap(({ regions }) => regions)
  const endBeat = regions.reduce((end, region) => Math.max(end, region.endBeat), 0)
  const endSeconds = project.tempo.beatToPosition(endBeat)
  // Somebody may have left a region hours behind the others.
  checkSpace(dirname(path), endSeconds * bytesPerSecond)
  if (endSeconds * sampleRate > mostFrames) throw new Error('The song is so long that no WAV file holds it')
  const file = new WavFile(path, sampleRate)
  try {
    if (regions.length > 0) await play(project, endSeconds, file)
    const { frames } = file
    // Players refuse a file without any sound.
    if (frames === 0) file.add([new Float32Array(sampleRate), new Float32Array(sampleRate)])
    file.finish()
    return frames
  } finally {
    file.close()
  }
}

async function play(project: Project, endSeconds: number, file: WavFile) {
  const host = new NodeEngineHost({ decodeAudio: openSound })
  const guard = new OutputGuard(sampleRate)
  let early = limiterLatency
  /** As it leaves the loudspeaker: nothing is too loud, and nothing comes later for it. */
  const finish = ([left, right]: Stereo): Stereo => {
    for (let from = 0; from < left.length; from += quantum) {
      const to = Math.min(from + quantum, left.length)
      guard.process(left.subarray(from, to), right.subarray(from, to), to - from)
    }
    const skipped = Math.min(early, left.length)
    early -= skipped
    return [left.subarray(skipped), right.subarray(skipped)]
  }
  const pieces = renderProjectMixdown(
    {
      project,
      sampleRate,
      channels: 2,
      schedulingStartSeconds: 0,
      schedulingEndSeconds: endSeconds,
      normalize: false,
      fade: false,
      tapPoint: 'postMaster',
    },
    host,
  )
  try {
    await pieces.forEach(({ blob }) => {
      file.add(finish(blob.channels as unknown as Stereo))
    })
    file.add(finish([new Float32Array(limiterLatency), new Float32Array(limiterLatency)]))
  } finally {
    await host.dispose()
  }
}
