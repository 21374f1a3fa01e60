/*
 * Builds the `ValueTool` behind the fade, volume and rename sheets. Each function takes the id and
 * the original value from the region or track as it is when the tool opens; the commands made
 * later for previews, commit and reset find their target by that id. Fade and volume supply a
 * `reset` and are therefore previewed while the user chooses, whereas a name waits for the commit.
 */
import { SetParam } from '@quavella/acp/project_management/commands/channelCommands'
import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { SetTrackName } from '@quavella/acp/project_management/commands/trackCommands'
import { type Command, empty } from '@quavella/freedux/Command'
import type { BaseStore } from '@quavella/freedux/Store'
import { TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import type { Project } from '@quavella/qproject/project/Project'
import type { Region } from '@quavella/qproject/regions/Region'
import type { Track } from '@quavella/qproject/tracks/Track'
import { t } from '../../../i18n/strings.ts'
import { setFadeBeatsPushing } from '../../../song/edit/region_util.ts'
import { ValueTool } from './ValueTool.ts'

/** Somebody else may remove what the tool is for while it is open. */
const whileThere = (find: (project: Project) => unknown, edit: Command): Command =>
  new GetProject().bind((project) => (find(project) ? edit : empty))

/** In beats. One fade pushes the other one away. */
export function createFadeTool(
  store: BaseStore,
  trackId: string,
  { id, fadeInBeats, fadeOutBeats }: Region,
  isFadeIn: boolean,
): ValueTool<number> {
  // An edit names one fade and leaves the other undefined. The reset names both, since the edit
  // may have pushed the other one away as well.
  const setFades = (fadeIn: number | undefined, fadeOut: number | undefined) =>
    whileThere(
      (project) => project.getTrack(trackId)?.getRegion(id),
      setFadeBeatsPushing(fadeIn, fadeOut, id, trackId),
    )
  return new ValueTool(store, {
    original: isFadeIn ? fadeInBeats : fadeOutBeats,
    edit: (beats) => (isFadeIn ? setFades(beats, undefined) : setFades(undefined, beats)),
    reset: setFades(fadeInBeats, fadeOutBeats),
    undoName: () => (isFadeIn ? t.studio.fadeIn : t.studio.fadeOut),
  })
}

/** In decibels. */
export function createVolumeTool(
  store: BaseStore,
  { id: trackId, mixerChannelState }: Track,
): ValueTool<number> {
  const { path, value: original } = mixerChannelState.volume
  const edit = (value: number) =>
    new SetParam({ channelId: new TrackChannelId(trackId), trackId, path, value })
  // Resetting is the same command with the first value. A wheel turned back to that value makes
  // `commit` run this reset, so no persisted edit is made.
  return new ValueTool(store, { original, edit, reset: edit(original) })
}

/**
 * A track without an explicit name counts as an empty text, the same that the sheet's field starts
 * with. Confirming an untouched field therefore equals `original`, and as there is no `reset`,
 * nothing is performed.
 */
export const createRenameTool = (store: BaseStore, { id: trackId, nameExplicit }: Track): ValueTool<string> =>
  new ValueTool(store, {
    original: nameExplicit ?? '',
    edit: (name) => whileThere((project) => project.getTrack(trackId), new SetTrackName({ trackId, name })),
    undoName: (newName) => t.studio.renameTrackTo({ newName }),
  })
