import { LoopsState } from '@quavella/acp/loops/LoopsState'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { BaseStore } from '@quavella/freedux/Store'
import type { Project } from '@quavella/qproject/project/Project'
import { collect, partition } from '@quavella/qutils/iterables'
import type { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'
import { LoopBrowserState } from './LoopBrowserState.ts'
import type { LoopRecommendationClient } from './LoopRecommendationClient.ts'

const limit = 5
const beatTags = ['beats', 'beat', 'drums']
/** Of these one is enough in most songs. */
const rhythmTags = [...beatTags, 'bass']

interface Needs {
  readonly audioEngineService: { readonly store: BaseStore }
  readonly loopRecommendationClient: Pick<LoopRecommendationClient, 'getRecommendations1'>
}

/** Says which loops go with what is in the song already. */
export class LoopRecommendationService {
  private readonly needs: Needs

  constructor(needs: Needs) {
    this.needs = needs
  }

  /** A few that also fit the selected tags, the best first. None for a song without loops. */
  async getLoopRecommendations(): Promise<readonly Loop1[]> {
    const { audioEngineService, loopRecommendationClient } = this.needs
    const { store } = audioEngineService
    const used = loopIdsIn(store.get(ProjectState).project)
    if (used.length === 0) return []
    const ids = await loopRecommendationClient.getRecommendations1(used)
    const { loops } = store.get(LoopsState)
    const { selectedTagNames } = store.get(LoopBrowserState)
    const fitting = collect(ids, (id) => loops.get(id)).filter(({ tags }) =>
      selectedTagNames.every((name) => tags.includes(name)),
    )
    const usedTags = findRhythm(collect(used, (id) => loops.get(id)))
    const [others, alike] = partition(fitting, ({ tags }) => !tags.some((tag) => usedTags.includes(tag)))
    return [...others, ...alike].slice(0, limit)
  }
}

const loopIdsIn = (project: Project): readonly string[] => [
  ...new Set([
    ...collect(project.audioRegions, ({ audioData }) => audioData.ancestor?.loopId),
    ...collect(project.noteRegions, ({ noteData }) => noteData.ancestor?.loopId),
  ]),
]

/** The tags that say what carries the rhythm of these loops; all that stand for beats count as one. */
function findRhythm(loops: readonly Loop1[]): readonly string[] {
  const tags = new Set(loops.flatMap((loop) => loop.tags))
  const hasBeat = beatTags.some((tag) => tags.has(tag))
  return rhythmTags.filter((tag) => tags.has(tag) || (hasBeat && beatTags.includes(tag)))
}
