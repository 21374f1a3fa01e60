/*
 * Refills instrument data in the project from resources that are already loaded, and fetches
 * nothing itself. The invariant passes `hydrator` to `changeInstrumentData`, which applies it to
 * sampled instruments; it settles the key map first and then puts in the samples that the key map
 * names.
 */
import type { Invariant } from '@quavella/freedux/Invariant'
import { getKeyMapId } from '@quavella/qkeymap/KeyMap'
import { getSampleId } from '@quavella/qkeymap/SampleData'
import type { SampledInstrumentProfile } from '@quavella/qproject/instruments/InstrumentProfile'
import { KeyMapInstrumentData } from '@quavella/qproject/instruments/KeyMapInstrumentData'
import { KeyMapResource } from '@quavella/qproject/instruments/KeyMapResource'
import { commit } from '../history/historyCommands.ts'
import { ProjectState } from '../project_management/ProjectState.ts'
import { ResourcesState } from '../resources/ResourcesState.ts'
import { SampleAudioDataResource } from './SampleAudioDataResource.ts'
import { changeInstrumentData } from './sampledTracks.ts'

/** After an undo or a redo, which plays the history anew, instruments that could be played still can. */
export const hydrateSamplerResourcesInvariant: Invariant = {
  process(_before, after, isHistoryOperation) {
    if (!isHistoryOperation) return after
    const { project } = after.get(ProjectState)
    const hydrated = changeInstrumentData(project, hydrator(after.get(ResourcesState)))
    // The same project object means that nothing was filled in, so the state passes through
    // without another commit.
    return hydrated === project ? after : commit(ProjectState.projectLens.set(after, hydrated))
  },
}

const hydrator =
  (resources: ResourcesState) =>
  ({ engine, instrumentId }: SampledInstrumentProfile, data: KeyMapInstrumentData | undefined) => {
    // The size has to be the one that `KeyMapResourceService` loads, or the key map isn't found.
    const known = resources.getResource(KeyMapResource, getKeyMapId(instrumentId, 'l'))
    // Data that the history brought back wins; a loaded key map only fills a gap.
    const present =
      data ?? (known?.isLoaded ? KeyMapInstrumentData.withoutSamples(engine, known.keyMap) : undefined)
    // Samples that aren't loaded leave their entry as it was. With neither data nor a loaded key
    // map the result is undefined.
    return present?.sampleAudioBlobs.keys.reduce((hydrated, file) => {
      const sample = resources.getResource(SampleAudioDataResource, getSampleId(instrumentId, file))
      return sample?.isLoaded ? hydrated.updateSampleAudioBlob(file, sample.blob) : hydrated
    }, present)
  }
