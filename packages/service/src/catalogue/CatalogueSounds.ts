import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { Chord } from '@quavella/qpitch/Chord'
import { MusicKey } from '@quavella/qpitch/MusicKey'
import type { FastifyReply } from 'fastify'
import type { StoredFiles } from '../content/StoredFiles.ts'
import { ServiceError } from '../requests/ServiceError.ts'
import type { SoundCache } from '../sound/SoundCache.ts'
import type { Presets } from './Presets.ts'
import { type SeedLoop, type SeedPart, type SeedPreset, seedFolder } from './Seed.ts'

type Waiter = Parameters<SoundCache['get']>[2]

interface Fitting {
  /** A whole number; 0 is the loop's own tempo. */
  readonly tempo: number
  /** "Am"; empty for none. */
  readonly chord: string
}

const instrumentFolder = join(seedFolder, 'instruments')
/** They sound the same in every key. */
const kits = 'Drums & Machines/'

/** Loops in any tempo and key, and what presets sound like. Gives the names of files in the cache. */
export class CatalogueSounds {
  readonly #presets: Presets
  readonly #files: StoredFiles
  readonly #cache: SoundCache

  constructor(presets: Presets, files: StoredFiles, cache: SoundCache) {
    this.#presets = presets
    this.#files = files
    this.#cache = cache
  }

  /** Somebody looks at the catalogue, and will want to hear some of it. */
  prepare() {
    this.#cache.prepare()
  }

  send(reply: FastifyReply, sound: string): FastifyReply {
    return reply.sendFile(sound, this.#cache.folder)
  }

  /** Gives the id of a stored file of its own. */
  async copyLoop(loop: SeedLoop, fitting: Fitting, waiter: Waiter): Promise<string> {
    return this.#files.copyIn(join(this.#cache.folder, await this.getLoop(loop, fitting, waiter)))
  }

  getLoop({ row, parts }: SeedLoop, fitting: Fitting, waiter: Waiter): Promise<string> {
    const [id, , , key, ownTempo, beats] = row
    const tempo = ownTempo && (fitting.tempo || ownTempo)
    const semitones = transpositionOf(key, fitting.chord)
    if (parts) {
      const played = parts.map((part) => this.#describePart(part, semitones))
      return this.#cache.get('playLoop', { tempo, beats, parts: played, instrumentFolder }, waiter)
    }
    const recording = { source: this.#findRecording(id), beats, tempo, semitones, hasKey: key !== '' }
    return this.#cache.get('fitRecording', recording, waiter)
  }

  #describePart({ presetId, volume = 0, ...part }: SeedPart, semitones: number) {
    const preset = this.#presets.describe(presetId)
    return { ...part, preset, volume, semitones: preset.name.startsWith(kits) ? 0 : semitones }
  }

  #findRecording(id: string): string {
    const file = join(seedFolder, `loops/${id}.ogg`)
    return existsSync(file) ? file : this.#files.path(id)
  }

  getPreview({ id, preview }: SeedPreset, waiter: Waiter): Promise<string> {
    if (!preview) throw new ServiceError('NotFoundException', 'This preset has no preview.')
    const { tempo, beats, notes, playedBy } = preview
    const { channelParams, ...preset } = this.#presets.describe(id)
    const player = playedBy === undefined ? preset : this.#presets.describe(playedBy)
    const part = { preset: { ...player, channelParams }, notes, volume: 0, semitones: 0 }
    return this.#cache.get('playOnce', { tempo, beats, parts: [part], instrumentFolder }, waiter)
  }
}

/** From the loop's key to the chord, by the shorter way. */
function transpositionOf(keyName: string, chordName: string): number {
  const key = MusicKey.getByShortName(keyName)
  if (!key || chordName === '') return 0
  const { root } = readChord(chordName)
  return key.semiDiffTo(MusicKey.getByPitch(root, key.majMin))
}

function readChord(name: string): Chord {
  try {
    const chord = Chord.parse(name)
    if (chord) return chord
  } catch {}
  throw new ServiceError('BadRequestException', `There is no chord "${name}".`)
}
