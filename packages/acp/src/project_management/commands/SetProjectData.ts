/*
 * Replaces the content of the open project with one that arrives as JSON text. The text is
 * decoded, read as an object and migrated, then read with the current project as a base and the
 * registered effect and instrument definitions at hand. The result becomes the new project and is
 * also what the command returns.
 */
import { Interpreter } from '@quavella/freedux/Interpreter'
import { journaled, yields } from '@quavella/freedux/journaled'
import type { Project } from '@quavella/qproject/project/Project'
import { integer, object, text } from '@quavella/qutils/codecs'
import { decodeWithExtraLogs } from '@quavella/qutils/json'
import { FxDefinitionsState } from '../../fx_registry/FxDefinitionsState.ts'
import { SoftwareInstrumentDefinitionsState } from '../../instrument_registry/SoftwareInstrumentDefinitionsState.ts'
import { ProjectState } from '../ProjectState.ts'
import { migrateProject } from '../stored/migrateProject.ts'
import { readProject } from '../stored/readProject.ts'

/** Gives the open project the content of a stored one, as JSON text; it keeps its id, title and version. */
export class SetProjectData extends journaled(
  'SetProjectData',
  { projectId: text, projectData: text, dataFormat: integer },
  yields<Project>(),
) {}

export const projectDataInterpreter = new Interpreter(ProjectState.projectLens).on(
  SetProjectData,
  ({ projectData }, run) => {
    const project = readProject(
      run.getSlice(),
      migrateProject(object.read(decodeWithExtraLogs(projectData))),
      {
        fxDefinitions: run.rootState.get(FxDefinitionsState),
        instrumentDefinitions: run.rootState.get(SoftwareInstrumentDefinitionsState),
      },
    )
    // Decoding, migrating and reading come first, so if one of them throws, the open project stays
    // as it was.
    run.setSlice(project)
    return project
  },
)
