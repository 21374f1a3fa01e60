import { CollaboratorSlice } from '../song/collaboration/CollaboratorState.ts'
import { LoopBrowserSlice } from '../song/loops/LoopBrowserState.ts'
import { ExportSlice } from '../song/mixes/ExportState.ts'
import { NoteSlice } from '../song/note_entry/NoteState.ts'
import { PeakDataSlice } from '../song/peaks/PeakDataState.ts'
import { PlaylistSlice } from '../song/playlist/PlaylistState.ts'
import { PresetBrowserSlice } from '../song/presets/PresetBrowserState.ts'
import { FoldersSlice } from '../song/projects/FoldersState.ts'
import { CompositionAreaSlice } from '../song/workspace/CompositionAreaState.ts'
import { StudioSlice } from '../song/workspace/StudioState.ts'

/** What the app adds to the store. */
export const createAppSlices = () => [
  new CollaboratorSlice(),
  new CompositionAreaSlice(),
  new ExportSlice(),
  new LoopBrowserSlice(),
  new StudioSlice(),
  new PeakDataSlice(),
  new PresetBrowserSlice(),
  new NoteSlice(),
  new FoldersSlice(),
  new PlaylistSlice(),
]
