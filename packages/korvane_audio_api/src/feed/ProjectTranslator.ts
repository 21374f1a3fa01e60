/*
 * Turns two states of a project into what the engine is told: the whole project from translate, or
 * just the audible differences from compare. Both describe each track through describeTrack, which
 * gives up on that one track when something throws. On the way, the recordings that regions and
 * instruments begin or stop using are reported to the audio library, so a call has side effects
 * and must run once for each step between projects. Parts that sound the same become undefined and
 * are dropped by whatIsSet.
 */
import { channelsAudiblyEqual, regionsAudiblyEqual } from '@quavella/acp/audio/freezing/audibleEquality'
import { FxDefinitionsState } from '@quavella/acp/fx_registry/FxDefinitionsState'
import { lookupParamInfo } from '@quavella/acp/fx_registry/ParamInfoLookup'
import {
  type FlatAudioRegion,
  type FlatAutomation,
  type FlatChannel,
  type FlatDifference,
  type FlatInstrument,
  type FlatListDifference,
  type FlatNoteRegion,
  type FlatProject,
  type FlatTrackDifference,
  plainChannel,
} from '@quavella/korvane_flat/FlatProject'
import { Logger } from '@quavella/qlogger/Logger'
import { FxParamPath, type ParamPath } from '@quavella/qparam/ParamPath'
import { identityScale } from '@quavella/qparam/ValueScale'
import type { Automation } from '@quavella/qproject/automation/Automation'
import type { MixerChannelState } from '@quavella/qproject/channels/MixerChannelState'
import type { AudioBlob } from '@quavella/qproject/content/AudioBlob'
import { KeyMapInstrumentData } from '@quavella/qproject/instruments/KeyMapInstrumentData'
import type { SoftwareInstrumentState } from '@quavella/qproject/instruments/SoftwareInstrumentState'
import type { Project } from '@quavella/qproject/project/Project'
import { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import type { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import type { Region } from '@quavella/qproject/regions/Region'
import type { Track } from '@quavella/qproject/tracks/Track'
import { equals } from '@quavella/qutils/equals'
import { SortedMap } from '@quavella/qutils/SortedMap'
import type { AudioLibrary } from './AudioLibrary.ts'
import { changesBetween } from './changesBetween.ts'
import { flattenNotes } from './flattenNotes.ts'
import { keyMapText } from './keyMapText.ts'
import type { NumberedTexts } from './NumberedTexts.ts'

const logger = new Logger('ProjectTranslator')

/** The send of tracks needs a reverb to go to, also in a project without buses. */
const defaultBus: FlatChannel = {
  ...plainChannel,
  inserts: [{ id: 0, name: 'convolverfx', controls: { on: 1, dry: 0, wet: 1, highpass: 125 } }],
}

const noSamples: SortedMap<AudioBlob> = SortedMap.empty

/**
 * Says in the engine's terms what sounds different between two projects, and keeps its audio in use. So every
 * project has to be the `after` of one call and the `before` of the next.
 */
export class ProjectTranslator {
  private readonly ids: NumberedTexts
  /**
   * Every use taken through exchange has to be given back once: when a region or instrument
   * changes, when its track is forgotten, or when a failed track is undone.
   */
  private readonly audio: AudioLibrary
  /** The engine has nothing of them. */
  private readonly broken = new WeakSet<Track>()
  /** Of the track at hand. */
  private exchanges: [before: AudioBlob | undefined, after: AudioBlob | undefined][] = []

  constructor(ids: NumberedTexts, audio: AudioLibrary) {
    this.ids = ids
    this.audio = audio
  }

  /** The whole project, as a new one after `before`. */
  translate(before: Project, after: Project): FlatProject {
    // Picked before the new tracks are described, since a Track object that is in both projects
    // may fail only now and join the broken ones. Its earlier use of audio must still be given
    // back, and a later filter would miss it.
    const known = before.tracks.values.filter((track) => !this.broken.has(track))
    const differences = after.tracks.values.flatMap((track) => this.describeTrack(undefined, track) ?? [])
    // Only now, so that audio which both projects play stays.
    for (const track of known) this.forget(track)
    return {
      bpm: after.tempo.bpm,
      startBeat: after.tempo.startBeat,
      tracks: differences.map(({ id, channel, instrument, audioRegions, noteRegions, automations }) => ({
        id,
        channel: channel as FlatChannel,
        instrument: instrument as FlatInstrument | undefined,
        audioRegions: audioRegions?.put ?? [],
        noteRegions: noteRegions?.put ?? [],
        automations: automations ?? [],
      })),
      buses: this.toBuses(after),
      master: this.changedChannel(undefined, after.masterTrack.mixerChannelState) as FlatChannel,
    }
  }

  /** None when both sound the same. */
  compare(before: Project, after: Project): FlatDifference | undefined {
    const removedTracks: number[] = []
    const tracks: FlatTrackDifference[] = []
    for (const change of changesBetween(before.tracks, after.tracks)) {
      // The engine never got a broken track, so the state that follows it is described in full,
      // like a new track.
      const old = change.before && !this.broken.has(change.before) ? change.before : undefined
      const difference = change.after && this.describeTrack(old, change.after)
      if (difference) {
        // The id is always there, so a single key means that nothing audible changed. An
        // instrument that has gone still counts, as { id, instrument: undefined } has two keys.
        if (!old || Object.keys(difference).length > 1) tracks.push(difference)
      } else if (old) {
        // Reached when the track has gone, and also when its new state can't be told. In the
        // second case describeTrack has already put back the audio of the old state, so this
        // releases exactly what is held.
        this.forget(old)
        removedTracks.push(this.ids.numberOf(change.key))
      }
    }
    // Buses are compared by position, and one difference sends the whole list again. Two projects
    // without buses are the same, as both get the default bus.
    const sameBuses =
      before.buses === after.buses ||
      (before.buses.length === after.buses.length &&
        before.buses.every((bus, index) => channelsAudiblyEqual(bus, after.buses[index] as typeof bus)))
    return whatIsSet({
      removedTracks: orNone(removedTracks),
      tracks: orNone(tracks),
      buses: sameBuses ? undefined : this.toBuses(after),
      master: this.changedChannel(before.masterTrack.mixerChannelState, after.masterTrack.mixerChannelState),
    })
  }

  /** Its audio is no longer in use. */
  private forget({ audioRegions, softwareInstrumentState }: Track): void {
    // Releases once for each region, so a recording in three regions is given back three times,
    // just as it was taken.
    for (const { audioData } of audioRegions.values) this.audio.exchange(audioData.blob, undefined)
    for (const blob of samplesOf(softwareInstrumentState).values) this.audio.exchange(blob, undefined)
  }

  /** None when the track can't be told: it is silent, and all others play. */
  private describeTrack(before: Track | undefined, after: Track): FlatTrackDifference | undefined {
    // The set holds Track objects and not ids: the same state isn't tried and logged again, while
    // an edited track is another object and gets a new attempt.
    if (this.broken.has(after)) return undefined
    try {
      return this.differenceOf(before, after)
    } catch (error) {
      logger.error(`Track ${after.id} is silent, since the engine can't be told what it plays`, error)
      // Goes backwards with the sides swapped. After a became b and then c was added, c is given
      // back first, and then b becomes a again.
      for (const [old, blob] of this.exchanges.reverse()) this.audio.exchange(blob, old)
      this.broken.add(after)
      return undefined
    } finally {
      // Needed after success too, or the failure of a later track would also undo the exchanges of
      // this one.
      this.exchanges = []
    }
  }

  /**
   * While a track is described, audio has to change hands through here. A direct call to the
   * library would stay in force when the track fails.
   */
  private exchange(before: AudioBlob | undefined, after: AudioBlob | undefined): void {
    this.audio.exchange(before, after)
    this.exchanges.push([before, after])
  }

  /** Holds the parts that differ; all of them without `before`. */
  private differenceOf(before: Track | undefined, after: Track): FlatTrackDifference {
    // The instrument is spread in outside whatIsSet, because an undefined instrument has a meaning
    // and whatIsSet would drop it.
    return {
      id: this.ids.numberOf(after.id),
      ...whatIsSet({
        channel: this.changedChannel(before?.mixerChannelState, after.mixerChannelState),
        audioRegions: this.changedRegions(before?.audioRegions, after.audioRegions, (region, old) =>
          this.toAudioRegion(region, old),
        ),
        noteRegions: this.changedRegions(before?.noteRegions, after.noteRegions, (region) =>
          this.toNoteRegion(region),
        ),
        automations: this.changedAutomations(before, after),
      }),
      ...this.changedInstrument(before?.softwareInstrumentState, after.softwareInstrumentState),
    }
  }

  private changedChannel(
    before: MixerChannelState | undefined,
    after: MixerChannelState,
  ): Partial<FlatChannel> | undefined {
    if (before === after) return undefined
    // Reads a field only when it differs or when there is no `before`. In the second case all
    // eight fields are read, which the casts to FlatChannel rely on. Lists go out whole: one
    // changed control of one effect sends all inserts again.
    const changed = <Name extends keyof FlatChannel>(name: Name, read: () => FlatChannel[Name]) =>
      before && equals(before[name], after[name]) ? undefined : read()
    return whatIsSet({
      muted: changed('muted', () => after.muted),
      soloed: changed('soloed', () => after.soloed),
      fxBypassed: changed('fxBypassed', () => after.fxBypassed),
      volume: changed('volume', () => after.volume.value),
      preGain: changed('preGain', () => after.preGain.value),
      pan: changed('pan', () => after.pan.value),
      sends: changed('sends', () => after.sends.map(({ value }) => value)),
      inserts: changed('inserts', () =>
        after.inserts.map(({ id, name, params }) => ({
          id: this.ids.numberOf(id),
          name,
          controls: Object.fromEntries(params),
        })),
      ),
    })
  }

  private toBuses({ buses }: Project): readonly FlatChannel[] {
    if (buses.length === 0) return [defaultBus]
    return buses.map((bus) => this.changedChannel(undefined, bus) as FlatChannel)
  }

  /**
   * A region that sounds different is put as a whole under the number it had, without being listed
   * as removed. From regions a and b to b and c, with b unchanged, the result puts c and removes
   * a.
   */
  private changedRegions<Kind extends Region, FlatRegion>(
    before: SortedMap<Kind> = SortedMap.empty,
    after: SortedMap<Kind>,
    translate: (region: Kind, before: Kind | undefined) => FlatRegion,
  ): FlatListDifference<FlatRegion> | undefined {
    const put: FlatRegion[] = []
    const removed: number[] = []
    for (const { key, before: old, after: region } of changesBetween(before, after)) {
      if (region) {
        if (!old || !regionsAudiblyEqual(old, region)) put.push(translate(region, old))
      } else if (old) {
        // Only audio regions hold a recording. A removed one gives it back here, a changed one in
        // toAudioRegion.
        if (old instanceof AudioRegion) this.exchange(old.audioData.blob, undefined)
        removed.push(this.ids.numberOf(key))
      }
    }
    return put.length + removed.length > 0 ? { put, removed } : undefined
  }

  private toAudioRegion(region: AudioRegion, before: AudioRegion | undefined): FlatAudioRegion {
    const { id, audioData, dataStart, dataEnd, startBeat, length, fadeInBeats, fadeOutBeats, muted } = region
    this.exchange(before?.audioData.blob, audioData.blob)
    return {
      id: this.ids.numberOf(id),
      audio: this.audio.numberOf(audioData.blob),
      dataStart,
      dataEnd,
      startBeat,
      length,
      fadeInBeats,
      fadeOutBeats,
      muted,
    }
  }

  private toNoteRegion(region: NoteRegion): FlatNoteRegion {
    const { id, noteData, dataStartBeat, dataEndBeat, startBeat, length, dataLength, muted } = region
    return {
      id: this.ids.numberOf(id),
      startBeat,
      length,
      windowLength: dataLength,
      muted,
      notes: flattenNotes(noteData.clipNotes(dataStartBeat, dataEndBeat)),
    }
  }

  private changedAutomations(before: Track | undefined, after: Track): readonly FlatAutomation[] | undefined {
    // The inserts count as well: taking out an effect ends the automation of its parameters, even
    // if the automations themselves are untouched.
    const isSame =
      before?.automations === after.automations &&
      before.mixerChannelState.inserts === after.mixerChannelState.inserts
    if (isSame) return undefined
    const lanes = playedAutomations(after)
    // Compares only what is played, so an edit to a disabled automation gives nothing. When the
    // last played one goes, the result is an empty list and not undefined, so that the engine
    // hears of it.
    if (equals(before ? playedAutomations(before) : [], lanes)) return undefined
    return lanes.map((automation) => this.toAutomation(automation, after))
  }

  private toAutomation(automation: Automation, track: Track): FlatAutomation {
    const { path } = automation
    // A parameter without known info is sampled with the identity scale. The points go out as
    // pairs in one flat array: 0.5 at beat 0 and 1 at beat 4 become 0, 0.5, 4, 1.
    const scale = lookupParamInfo(track, FxDefinitionsState.empty, path)?.state.factory.scale
    const points = automation.sampledPoints(scale ?? identityScale)
    return {
      insert: path instanceof FxParamPath ? this.ids.numberOf(path.fxId) : undefined,
      parameter: path.paramName,
      points: Float64Array.from(points.flatMap(({ beat, value }) => [beat, value])),
    }
  }

  /** Nothing at all when the instrument stays as it is: an instrument of `undefined` means that it has gone. */
  private changedInstrument(
    before: SoftwareInstrumentState | undefined,
    after: SoftwareInstrumentState | undefined,
  ): { readonly instrument?: Partial<FlatInstrument> | undefined } {
    if (equals(before, after)) return {}
    const [oldBlobs, blobs] = [samplesOf(before), samplesOf(after)]
    const changes = changesBetween(oldBlobs, blobs)
    // Has to come before the return for a missing `after`: the new map is empty then, and every
    // sample of the old instrument is given back here.
    for (const change of changes) this.exchange(change.before, change.after)
    if (!after) return { instrument: undefined }
    const { profile, paramStates } = after
    const data = dataOf(after)
    const instrument = whatIsSet({
      engine: before && equals(before.profile, profile) ? undefined : profile.engine.id,
      controls:
        before && equals(before.paramStates, paramStates)
          ? undefined
          : Object.fromEntries(paramStates.values.map(({ name, value }) => [name, value])),
      data: before && dataOf(before) === data ? undefined : data,
      samples: before && changes.length === 0 ? undefined : this.toSamples(blobs),
    })
    // States can differ without any field to send. That must end as an empty object, since an
    // undefined instrument would tell the engine to drop it.
    return instrument ? { instrument } : {}
  }

  /**
   * A recording that isn't playable yet is left out, although its use is already counted. Any
   * change to the blobs sends the full map again.
   */
  private toSamples(blobs: SortedMap<AudioBlob>): Record<string, number> {
    const loaded = [...blobs].filter(([, { isPlayable }]) => isPlayable)
    return Object.fromEntries(loaded.map(([file, blob]) => [file, this.audio.numberOf(blob)]))
  }
}

const samplesOf = (state: SoftwareInstrumentState | undefined): SortedMap<AudioBlob> =>
  state?.instrumentData instanceof KeyMapInstrumentData ? state.instrumentData.sampleAudioBlobs : noSamples

/**
 * Key maps are compared as text, so separate objects with the same content don't count as a
 * change.
 */
function dataOf({ instrumentData }: SoftwareInstrumentState): string {
  if (instrumentData instanceof KeyMapInstrumentData) return keyMapText(instrumentData.keymap)
  return instrumentData?.data ?? ''
}

/** The engine automates the parameters of the channel and of the effects that it has now. */
function playedAutomations({ automations, mixerChannelState }: Track): readonly Automation[] {
  if (automations.size === 0) return []
  const paths = new Set(mixerChannelState.allParamPaths().map((path: ParamPath) => path.key))
  return automations.values.filter(({ enabled, path }) => enabled && paths.has(path.key))
}

/**
 * Lets whatIsSet drop an empty list. Otherwise compare would return a difference even for projects
 * that sound the same.
 */
const orNone = <Item>(items: readonly Item[]): readonly Item[] | undefined =>
  items.length > 0 ? items : undefined

type WhatIsSet<Fields> = { [Name in keyof Fields]?: Exclude<Fields[Name], undefined> }

/** The fields that have a value; none without any. */
function whatIsSet<Fields extends object>(fields: Fields): WhatIsSet<Fields> | undefined {
  // Drops undefined and nothing else. False, 0 and empty lists are values: unmuting a channel
  // gives muted as false, which has to reach the engine.
  const set = Object.entries(fields).filter(([, value]) => value !== undefined)
  return set.length > 0 ? (Object.fromEntries(set) as WhatIsSet<Fields>) : undefined
}
