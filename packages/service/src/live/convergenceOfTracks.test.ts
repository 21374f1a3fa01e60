/*
 * Three virtual members edit one song at random for three to six seconds over connections that are
 * rough until the work ends, and then have to agree on the result. createEdits turns the tracks
 * that a member has at that moment into the next command, and findFaults performs such commands
 * for all three at once. Once the connections are calm, it compares the written projects and looks
 * for each recording that findSung derives from the history. The same Random feeds the studio, the
 * choice of edits and the pauses.
 */
import { allFxDefinitions } from '@quavella/acp/fx_registry/FxDefinitionsState'
import { toFxInfo } from '@quavella/acp/fx_registry/FxStateUtil'
import { findDisabled } from '@quavella/acp/history/fates'
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { Redo, Undo } from '@quavella/acp/history/historyCommands'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import {
  AddChannelFx2,
  RemoveChannelFx,
  SetAutomation,
  SetParam,
} from '@quavella/acp/project_management/commands/channelCommands'
import { AddAudioRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { MoveRegions } from '@quavella/acp/project_management/commands/selectionCommands'
import { SetTrackPreset } from '@quavella/acp/project_management/commands/soundCommands'
import { RemoveTrack, removeSeenTrack } from '@quavella/acp/project_management/commands/trackCommands'
import { writeProject } from '@quavella/acp/project_management/stored/writeProject'
import '@quavella/acp/testing/quietLog'
import type { Command } from '@quavella/freedux/Command'
import { Automation } from '@quavella/qproject/automation/Automation'
import { TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { Preset } from '@quavella/qproject/presets/Preset'
import { plainAudioRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { encodeJson } from '@quavella/qutils/json'
import { ignored } from '@quavella/qutils/promises'
import { expect, test } from 'vitest'
import { comesToRest } from '../testing/comesToRest.ts'
import {
  findFaultySongs,
  pause,
  type Random,
  type VirtualMember,
  VirtualStudio,
} from '../testing/VirtualStudio.ts'

const blob = BufferAudioBlob.create(1000, 1, 1000)
const span = { startBeat: 0, length: 1, dataStart: 0, dataEnd: 1 }

/** What people do to tracks, each with ids that nobody else gives. */
function createEdits(random: Random) {
  // One counter serves all three members, because findFaults calls createEdits once. Tracks,
  // regions, audio data and presets therefore never get the same id from two people.
  let last = 0
  const newId = () => `id${++last}`
  // An empty list gives undefined. The callers rely on this to notice a song without tracks or a
  // track without effects.
  const pick = <Item>(items: readonly Item[]): Item | undefined => items[random(items.length)]
  // About one effect in three gets the id 'shared' instead of a new one, so the same effect id can
  // turn up on several tracks and from several members.
  const newEffect = () =>
    toFxInfo(
      pick(allFxDefinitions) as (typeof allFxDefinitions)[number],
      random(3) === 0 ? 'shared' : newId(),
    )
  const sing = ({ id: trackId }: Track) => {
    const data = new AudioData({ id: newId(), serverId: 'sung', blob })
    return new AddAudioRegion({ ...plainAudioRegion, ...span, trackId, regionId: newId(), data })
  }

  // The preset brings exactly one effect of its own, so it competes with what others do to the
  // effects of the same track.
  const changePreset = ({ id: trackId }: Track) => {
    const channelSettings = Preset.empty.channelSettings.copy({ fx: [newEffect()] })
    const preset = Preset.empty.copy({ id: newId(), channelSettings })
    const options = { bundled: false, preserveSoloMutePanVolume: true, preserveInstrumentData: false }
    return new SetTrackPreset({ trackId, preset, ...options })
  }

  // A track without effects makes both picks undefined, and so does an effect without parameters
  // for the second one. In either case an effect is added, as it also is in a third of the
  // remaining cases.
  const changeEffects = ({ id: trackId, mixerChannelState: { inserts } }: Track) => {
    const channelId = new TrackChannelId(trackId)
    const effect = pick(inserts)
    const control = pick(effect?.params.keys ?? [])
    if (!effect || control === undefined || random(3) === 0) {
      return new AddChannelFx2({ channelId, fxInfo: newEffect(), index: undefined })
    }
    // The one point has the same id 'p' each time, so two members who automate the same control
    // write the same point, perhaps at different beats.
    const automation = Automation.fromJson({
      path: `fxid.${effect.id}.${control}`,
      points: { p: { id: 'p', beat: random(100), value: 0.5 } },
    })
    return pick([
      new RemoveChannelFx({ channelId, fxId: effect.id }),
      new SetParam({ channelId, trackId, path: automation.path, value: random(100) / 100 }),
      new SetAutomation({ trackId, automation }),
    ])
  }

  // Moves the first region by one beat and by -1, 0 or 1 tracks. On a track without regions the
  // set of ids is empty, and the command is sent all the same.
  const moveRegion = ({ regions }: Track) =>
    new MoveRegions({
      regionIds: new Set(regions.slice(0, 1).map(({ id }) => id)),
      value: undefined,
      deltaValue: 1,
      trackDelta: random(3) - 1,
    })

  // An entry that occurs more often is chosen more often: three of the eight places are for
  // singing, two for effects.
  const changes = [sing, sing, sing, removeSeenTrack, changePreset, changeEffects, changeEffects, moveRegion]
  return (tracks: readonly Track[]): Command<unknown> | undefined => {
    const track = pick(tracks)
    // Without a track there is nothing else to do. From five tracks on none is added here, so that
    // members keep meeting on the same ones.
    if (!track || (tracks.length < 5 && random(10) === 0)) {
      return new AddTrack('Voice', Preset.empty, TrackType.vocals, { trackId: newId() })
    }
    // A quarter of the edits that get this far go through the history, with two undos for each
    // redo on average.
    if (random(4) === 0) return random(3) === 0 ? new Redo() : new Undo()
    return pick(changes)?.(track)
  }
}

const historyOf = ({ store }: VirtualMember) => store.get(HistoryState)

/** What was sung, and neither undone nor removed by anybody who knew it. */
function findSung({ entries }: HistoryState): readonly string[] {
  // Commands in disabled entries count neither as sung nor as removing, so a removal that was
  // undone takes nothing away from what is expected.
  const disabled = findDisabled(entries)
  const ops = entries
    .slice()
    .filter(({ id }) => !disabled.has(id))
    .flatMap((entry) => entry.ops)
  // A removal counts only for the regions that it lists as known. If somebody removes a track
  // knowing id5 while another sings id6 on it, id5 may go, but id6 is still expected in the song.
  const removed = new Set(ops.flatMap((op) => (op instanceof RemoveTrack ? [...(op.known ?? [])] : [])))
  const sung = ops.flatMap((op) => (op instanceof AddAudioRegion ? op.regionId : []))
  return sung.filter((regionId) => !removed.has(regionId))
}

/**
 * Gives one sentence for each fault, and an empty list if the song came through.
 */
async function findFaults(random: Random): Promise<readonly string[]> {
  const studio = new VirtualStudio(random)
  const members = await Promise.all([studio.join(1), studio.join(2), studio.join(3)])
  const nextEdit = createEdits(random)
  const end = Date.now() + 3000 + random(3000)
  // The pace holds for the whole song. With 400, a pause is the product of 0, 1 or 2 and up to
  // 399, so at most 798 milliseconds, and a third of the edits follow without one.
  const pace = [50, 150, 400][random(3)] as number
  const work = async (member: VirtualMember) => {
    while (Date.now() < end) {
      // Each member chooses from their own committed tracks, which may lag behind those of the
      // others. This is how edits come about that work on a track somebody else has just removed.
      const edit = nextEdit(member.committed.tracks.values)
      if (edit) await ignored(member.store.perform(edit, 'persist', 'Edit'))
      await pause(random(3) * random(pace))
    }
  }
  await Promise.all(members.map(work))
  // The connections become smooth only after all have stopped editing, and the pause gives late
  // messages time to arrive before anything is compared.
  for (const { connection } of members) connection.isRough = false
  await pause(10_000)
  // Nobody edits any more, so a journal that still grows means that the apps react to each other's
  // entries without end.
  const isRestless = !(await comesToRest(() => studio.entryCount))
  // Equal projects give equal text, so a set of one element means that all three agree.
  const projects = new Set(members.map(({ committed }) => encodeJson(writeProject(committed))))
  // The history of one member is enough here: if the others differ from it, the comparison above
  // already reports that.
  const [first] = members as [VirtualMember, ...VirtualMember[]]
  const lost = findSung(historyOf(first)).filter((id) => !first.committed.maybeGetRegion(id))
  await Promise.all(members.map((member) => member.close()))
  return [
    ...(isRestless ? ['The apps go on editing'] : []),
    ...(projects.size > 1 ? ['They have different songs'] : []),
    ...lost.map((id) => `${id} is lost`),
  ]
}

test('whoever removes, undoes or changes tracks that others work on, all have the same song and what was sung', {
  timeout: 3_600_000,
}, async () => {
  expect(await findFaultySongs(findFaults)).toEqual({})
})
