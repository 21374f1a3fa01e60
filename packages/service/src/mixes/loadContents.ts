/*
 * Fills a project with the sound it needs for mixing: recordings and notes for its regions, then
 * samples for its instruments. Regions are loaded side by side, and the loaded ones replace those
 * in the project before the instruments are chosen. A region whose content is missing or can't be
 * read is passed on as it was.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { getTrackOctaveOffset, getTransposedNotes } from '@quavella/acp/instruments/InstrumentUtils'
import { sampledProfileOf } from '@quavella/acp/sampler/sampledTracks'
import { Logger } from '@quavella/qlogger/Logger'
import { FileAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { NoteBlob } from '@quavella/qproject/content/NoteBlob'
import type { Project } from '@quavella/qproject/project/Project'
import { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import type { Region } from '@quavella/qproject/regions/Region'
import type { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { seedFolder } from '../catalogue/Seed.ts'
import type { Contents } from '../content/Contents.ts'
import type { StoredFiles } from '../content/StoredFiles.ts'
import { loadInstrument } from '../sound/playPattern.ts'
import { openSound } from '../sound/soundFiles.ts'

const logger = new Logger('loadContents')
const instrumentFolder = join(seedFolder, 'instruments')

export interface ContentSources {
  /**
   * Only these two functions are needed, so a test can hand in plain objects.
   */
  readonly contents: Pick<Contents, 'find'>
  readonly files: Pick<StoredFiles, 'path'>
}

interface Sources extends ContentSources {
  /** By content: a recording goes on without a seam where two regions share it, as in the app. */
  readonly recordings: Map<string, Promise<FileAudioBlob>>
}

/** The project as the app has it when all content has come. What can't be had is silent, as in the app. */
export async function loadContents(
  projectId: string,
  project: Project,
  sources: ContentSources,
): Promise<Project> {
  // The map lives for one call, so recordings are shared between the regions of this project and
  // not between mixes.
  const shared = { ...sources, recordings: new Map() }
  const loaded = await Promise.all(
    project.tracks.values.flatMap(({ regions, type }) =>
      regions.map((region) => loadRegion(projectId, region, type, shared)),
    ),
  )
  // Instruments come last because loadTrack picks samples by the notes, which are there only once
  // the regions have been filled.
  return loadInstruments(project.modifyRegions(loaded))
}

/** The project with those samples that its notes play. */
export async function loadInstruments(project: Project): Promise<Project> {
  const tracks = await Promise.all(project.tracks.values.map(loadTrack))
  return project.copy({ tracks: project.tracks.setAll(tracks.map((track) => [track.id, track])) })
}

async function loadRegion(
  projectId: string,
  region: Region,
  type: TrackType,
  sources: Sources,
): Promise<Region> {
  // Errors are caught for each region, since a single rejection would make Promise.all fail for
  // the whole project.
  try {
    // The await matters: a promise returned without it would reject outside this try. Loading
    // notes is synchronous, so what it throws is caught anyway.
    if (region instanceof AudioRegion) return await loadAudio(projectId, region, sources)
    return region instanceof NoteRegion ? loadNotes(projectId, region, type, sources) : region
  } catch (error) {
    logger.warn(`A region of ${projectId} stays silent`, error)
    return region
  }
}

function loadAudio(projectId: string, region: AudioRegion, sources: Sources) {
  const { serverId } = region.audioData
  const content = serverId === undefined ? undefined : sources.contents.find(projectId, serverId)
  if (!content) return region
  const known = sources.recordings.get(content.id)
  const loading = known ?? openRecording(sources.files.path(content.id))
  // The promise is stored before it settles, with no await since the lookup, so a second region
  // with the same content gets the same blob. If opening fails, both regions stay silent.
  sources.recordings.set(content.id, loading)
  return loading.then((blob) => region.copy({ audioData: region.audioData.copy({ blob }) }))
}

async function openRecording(filePath: string): Promise<FileAudioBlob> {
  const { frames, sampleRate, numberOfChannels, close } = await openSound(filePath)
  // The sound was opened just for its measures; the blob keeps the path and not the open file.
  close?.()
  return new FileAudioBlob({ filePath, duration: frames / sampleRate, frames, sampleRate, numberOfChannels })
}

function loadNotes(projectId: string, region: NoteRegion, type: TrackType, { contents }: ContentSources) {
  const { serverId } = region.noteData
  const text = serverId === undefined ? null : contents.find(projectId, serverId)?.text
  // Covers a region without a server id, content that isn't found and content without text.
  if (!text) return region
  return region.fill({ serverId, blob: NoteBlob.fromJson(JSON.parse(text)) }, type)
}

async function loadTrack(track: Track): Promise<Track> {
  const profile = sampledProfileOf(track)
  // The name comes from whoever edits the project.
  if (!profile || !/^[\w-]+$/.test(profile.instrumentId)) return track
  // The pattern above admits neither dots nor slashes, so this names a direct child of the
  // instrument folder. A track whose instrument has no folder there stays as it is.
  if (!existsSync(join(instrumentFolder, profile.instrumentId))) return track
  // Samples are chosen for the pitches after the track's octave offset, not for those written in
  // the regions.
  const notes = getTransposedNotes(track.noteRegions.values, getTrackOctaveOffset(track))
  const instrument = { engine: profile.engine.id, sampledInstrumentId: profile.instrumentId }
  const instrumentData = await loadInstrument(instrument, notes, instrumentFolder)
  return track.copy({ softwareInstrumentState: track.softwareInstrumentState?.copy({ instrumentData }) })
}
