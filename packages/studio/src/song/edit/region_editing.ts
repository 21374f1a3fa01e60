/*
 * Sets the measures of a region, looks regions up by kind and adds copies of them, as building
 * blocks for larger edits. The table of setters decides which measures there are and in which
 * order they are applied. After an edit, constrain compares the stored region with its constrained
 * form and writes the differences back through setMeasures. Copies made by addRegionByExample go
 * through the same step.
 */
import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import {
  AddAudioRegion,
  AddNoteRegion,
  SetRegionDataEnd,
  SetRegionDataEndBeat,
  SetRegionDataStart,
  SetRegionDataStartBeat,
  SetRegionFadeInBeats,
  SetRegionFadeOutBeats,
  SetRegionLength,
  SetRegionStartBeat,
} from '@quavella/acp/project_management/commands/regionCommands'
import type { RegionRef } from '@quavella/acp/project_management/editing'
import { type Command, program } from '@quavella/freedux/Command'
import { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import type { Region } from '@quavella/qproject/regions/Region'

/**
 * Each key must also be the name of the field that its command takes, because setMeasures passes
 * the value under that name.
 */
const setters = {
  dataStart: SetRegionDataStart,
  dataEnd: SetRegionDataEnd,
  dataStartBeat: SetRegionDataStartBeat,
  dataEndBeat: SetRegionDataEndBeat,
  startBeat: SetRegionStartBeat,
  length: SetRegionLength,
  fadeInBeats: SetRegionFadeInBeats,
  fadeOutBeats: SetRegionFadeOutBeats,
}
type Measure = keyof typeof setters
type Measures = { readonly [Name in Measure]?: number | undefined }

/** Sets what is given, each by its own edit. */
export const setMeasures = (place: RegionRef, measures: Measures): Command =>
  program(function* () {
    // Going through the table instead of the given measures keeps the order fixed and ignores
    // other keys. Zero is set like any other value; only undefined is skipped.
    for (const name of Object.keys(setters) as Measure[]) {
      const value = measures[name]
      const Setter = setters[name] as new (fields: object) => Command
      if (value !== undefined) yield* new Setter({ ...place, [name]: value })
    }
  })

/**
 * An abstract constructor type also admits base classes such as Region, which are needed here only
 * for instanceof and their name.
 */
type RegionType<Kind extends Region> = abstract new (...args: never[]) => Kind

/** Fails the program when the open project has no such region of that kind. */
export const lookupRegion = <Kind extends Region>(regionId: string, kind: RegionType<Kind>): Command<Kind> =>
  new GetProject().map((project) => {
    const region = project.getRegion(regionId)
    if (region instanceof kind) return region
    throw new TypeError(`No ${kind.name} ${regionId}`)
  })

/** Brings a region back within its limits after an edit, and yields it. */
export const constrain = <Kind extends Region>(place: RegionRef, kind: RegionType<Kind>): Command<Kind> =>
  program(function* () {
    const region = yield* lookupRegion(place.regionId, kind)
    const settled = region.constrain()
    // The same object back means that nothing had to change, and no further edits are made.
    if (settled === region) return region
    const changed = (Object.keys(setters) as Measure[]).filter(
      (name) => (settled as Measures)[name] !== (region as Measures)[name],
    )
    yield* setMeasures(place, Object.fromEntries(changed.map((name) => [name, (settled as Measures)[name]])))
    // Looked up again, because the region from before still has the old measures.
    return yield* lookupRegion(place.regionId, kind)
  })

/** Adds a copy of the region under another id, within its limits, and yields it. */
export function addRegionByExample(example: Region, trackId: string, regionId: string): Command<Region> {
  const place = { trackId, regionId }
  if (example instanceof NoteRegion) {
    // The id and tempo of the example stay behind; the copy is known by the regionId in place.
    const { id, tempo, ...fields } = example
    return new AddNoteRegion({ ...place, ...fields }).andThen(constrain(place, NoteRegion))
  }
  if (example instanceof AudioRegion) {
    const { id, tempo, audioData: data, ...fields } = example
    return new AddAudioRegion({ ...place, ...fields, data }).andThen(constrain(place, AudioRegion))
  }
  // Other kinds, such as videos, can't be added here. The callers in track_util.ts leave videos
  // out beforehand.
  throw new TypeError(`Can't copy region ${example.id}`)
}
