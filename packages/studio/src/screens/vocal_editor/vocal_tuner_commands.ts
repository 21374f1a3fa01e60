/*
 * Builds the commands that put the vocal tuner on a track and change its controls, and finds the
 * tuner again among the inserts of a track by the name in its definition. Enabling first makes
 * sure of a vocals track, then addresses every further step to the track which that returns. Later
 * changes go through the same helper as the first settings. Nothing happens to the project until
 * somebody performs the returned command.
 */
import { pitchesToNoteMask, VocalTunerFxDefinition } from '@quavella/acp/fx_registry/definitions/hidden'
import { toFxInfo } from '@quavella/acp/fx_registry/FxStateUtil'
import type { PresetsState } from '@quavella/acp/presets/PresetsState'
import { AddChannelFx2, SetParam } from '@quavella/acp/project_management/commands/channelCommands'
import { removeSeenTrack } from '@quavella/acp/project_management/commands/trackCommands'
import { type Command, program } from '@quavella/freedux/Command'
import { FxParamPath } from '@quavella/qparam/ParamPath'
import type { MusicKey } from '@quavella/qpitch/MusicKey'
import { TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import type { FxInfo } from '@quavella/qproject/channels/FxInfo'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { duplicateTrack } from '../../song/edit/track_copies.ts'
import { selectTrack } from '../../song/workspace/composition_area_commands.ts'

const { id: tunerName, params } = VocalTunerFxDefinition
export const defaultStrength = params.find(({ name }) => name === 'strength')?.value ?? 0

export const findVocalTuner = (track: Track): FxInfo | undefined =>
  track.mixerChannelState.inserts.find(({ name }) => name === tunerName)

/**
 * A missing tuner counts as off, and so does one whose control holds anything but exactly 1.
 */
export const isVocalTunerOn = (tuner: FxInfo | undefined): boolean => tuner?.params.get('on') === 1

/**
 * The track comes first here, but the exported setters take the tuner first. Both ids are plain
 * strings, so the compiler does not notice when they are swapped.
 */
const setControl = (trackId: string, tunerId: string, name: string, value: number): Command =>
  new SetParam({
    channelId: new TrackChannelId(trackId),
    trackId,
    path: new FxParamPath(tunerId, name),
    value,
  })

export const setVocalTunerOn = (tunerId: string, isOn: boolean, trackId: string): Command =>
  setControl(trackId, tunerId, 'on', isOn ? 1 : 0)

export const setVocalTunerStrength = (tunerId: string, trackId: string, strength: number): Command =>
  setControl(trackId, tunerId, 'strength', strength)

/** Corrects the voice before all other effects, to the notes of the key. */
export const enableVocalTuner = (key: MusicKey, presets: PresetsState, track: Track): Command =>
  program(function* () {
    // After a conversion this is the id of the new vocals track. The track passed in has been
    // removed by then, so its own id must not be used below.
    const { id: trackId } = yield* ensureVocalsTrack(presets, track)
    const tuner = toFxInfo(VocalTunerFxDefinition, createUuid())
    const channelId = new TrackChannelId(trackId)
    // The effect has to be in the channel before the next two commands address it by its id.
    yield* new AddChannelFx2({ channelId, fxInfo: tuner, index: 0 })
    yield* setControl(trackId, tuner.id, 'notemask', pitchesToNoteMask(key.pitchesInOffsets))
    // Relative keys such as C and Am have the same notes and thus the same mask; only this control
    // tells them apart.
    yield* setControl(trackId, tuner.id, 'prefermajor', key.majMin === 'minor' ? 0 : 1)
  })

/** Only voices are tuned: any other audio track gives way to a vocals track with the same sound and regions. */
const ensureVocalsTrack = (presets: PresetsState, track: Track): Command<Track> =>
  program(function* () {
    if (track.type === TrackType.vocals) return track
    const options = { autogenerateName: false, newType: TrackType.vocals }
    const vocals = yield* duplicateTrack(track.name, presets, track, options)
    yield* selectTrack(vocals.id)
    // Comes last, because the copy is made from this track and the selection should have moved to
    // the copy before it goes.
    yield* removeSeenTrack(track)
    return vocals
  })
