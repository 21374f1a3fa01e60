import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { SetParam } from '@quavella/acp/project_management/commands/channelCommands'
import { AddNoteRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { Origins } from '@quavella/qapirequest/Origins'
import { TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { channelParamPathVolume } from '@quavella/qproject/channels/MixerChannelState'
import { Note } from '@quavella/qproject/content/Note'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { SampledInstrumentProfile } from '@quavella/qproject/instruments/InstrumentProfile'
import { plainRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import { Member } from '@quavella/service/testing/Member'
import type { TestStudio } from '@quavella/service/testing/TestStudio'

interface Song {
  readonly id: string
  readonly title: string
  readonly tracks: number
  /** The first track is left for somebody to play, and the others are soft enough for each key to be made out. */
  readonly forKeys?: boolean
}

const drumChords = [['C1', 'Gb1'], ['Gb1'], ['D1', 'Gb1'], ['Gb1']]
const keyChords = ['C2 G2 C3 E3', 'A1 E2 C3 E3', 'F1 C2 A2 F3', 'G1 D2 B2 G3'].map((chord) =>
  chord.split(' '),
)

/** A new song whose tracks play chords for two minutes, each with another instrument as long as there are more. */
export async function writeLargeSong(
  author: Awaited<ReturnType<TestStudio['signIn']>>,
  /** Where the service listens. */
  origin: string,
  { id, title, tracks, forKeys = false }: Song,
): Promise<void> {
  Origins.web = Origins.storage = origin
  Origins.static = `${origin}/static`
  await author.post(projectCalls.create.path, { id, title, opData: '[]' })
  const member = await Member.signIn(author, Number(new URL(origin).port))
  await member.open(id)
  const presets = () => member.store.get(PresetsState).views.getView('public').values
  await member.until(() => presets().length > 0)
  const instruments = new Map(
    presets().flatMap((preset) =>
      preset.profile instanceof SampledInstrumentProfile ? [[preset.profile.instrumentId, preset]] : [],
    ),
  )
  const sounds = [...instruments.values()]
  for (let track = 0; track < tracks; track++) {
    const preset = sounds[track % sounds.length] as (typeof sounds)[number]
    const isDrums = preset.meta?.category.startsWith('Drums')
    const chords = isDrums ? drumChords : keyChords
    const isPlayed = forKeys && track === 0
    const notes = Array.from({ length: isPlayed ? 0 : 60 }, (_, place) =>
      (chords[place % chords.length] ?? []).map((pitch) => Note.fromJson(`${4 * place},${pitch},0.7,3`)),
    ).flat()
    const noteData = NoteData.create(createUuid(), undefined, notes)
    const place = { startBeat: 0, length: 240, dataStartBeat: 0, dataEndBeat: 240 }
    const [trackId, regionId] = [createUuid(), createUuid()]
    const type = isDrums ? TrackType.drums : TrackType.keyboard
    const channelId = new TrackChannelId(trackId)
    await member.store.perform(
      new AddTrack(preset.displayName, preset, type, { trackId })
        .andThen(
          new SetParam({
            channelId,
            trackId: undefined,
            path: channelParamPathVolume,
            value: forKeys && !isPlayed ? -60 : 0,
          }),
        )
        .andThen(new AddNoteRegion({ ...plainRegion, trackId, regionId, noteData, ...place })),
      'persist',
      'Write',
    )
  }
  const isSent = () => member.project.noteRegions.every(({ data }) => data.serverId !== undefined)
  await member.until(() => isSent() && member.history.unacknowledged.length === 0)
  await member.close()
}
