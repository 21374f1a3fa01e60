import { ValueCommand } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import { ProjectState } from '../project_management/ProjectState.ts'
import type { SampleAudioDataResource } from './SampleAudioDataResource.ts'
import { changeInstrumentData } from './sampledTracks.ts'

/** Puts a sample into all tracks that play its instrument. Every device finds samples by itself: no journal has it. */
export class UpdateSampleAudioBlob extends ValueCommand<SampleAudioDataResource> {}

export const samplerInterpreter = new Interpreter(ProjectState.projectLens).on(
  UpdateSampleAudioBlob,
  ({ value: { instrumentId, file, blob } }, run) =>
    run.modifySlice((project) =>
      changeInstrumentData(project, (profile, data) =>
        profile.instrumentId === instrumentId ? data?.updateSampleAudioBlob(file, blob) : data,
      ),
    ),
)
