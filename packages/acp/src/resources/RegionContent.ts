import { type Command, program } from '@quavella/freedux/Command'
import type { LoadableResource } from '@quavella/qproject/content/LoadableResource'
import type { Project } from '@quavella/qproject/project/Project'
import type { Region } from '@quavella/qproject/regions/Region'
import type { Track } from '@quavella/qproject/tracks/Track'
import { collect } from '@quavella/qutils/iterables'
import type { SortedMap } from '@quavella/qutils/SortedMap'
import { GetProject, SetProject } from '../project_management/commands/projectCommands.ts'
import type { RegionRef } from '../project_management/editing.ts'
import type { ResourcesState, ResourceType } from './ResourcesState.ts'

export interface StoredContent extends LoadableResource {
  copy(changes: { serverId: string | undefined }): this
}

/** How regions refer to one kind of content. */
interface Reference<Content extends StoredContent, Holder extends Region> {
  readonly type: ResourceType<Content>
  /** Whether no region of the kind has come, gone or changed. */
  readonly areRegionsEqual: (a: Project, b: Project) => boolean
  readonly regionsOf: (track: Track) => SortedMap<Holder>
  readonly contentOf: (region: Holder) => Content | undefined
  readonly withContent: (region: Holder, content: Content, track: Track) => Holder
  /** Whether it is still to come: neither here nor known to be lost. */
  readonly isMissing: (content: Content) => boolean
  /** Tells everybody under which id the service has a region's content. */
  readonly share?: (place: RegionRef, region: Holder) => Command<unknown>
}

/** Content that regions refer to by its id, several perhaps to the same: audio, notes, words or video. */
export class RegionContent<Content extends StoredContent, Holder extends Region> {
  private readonly reference: Reference<Content, Holder>
  /** The regions of one track by their content's id. */
  private readonly indexes = new WeakMap<SortedMap<Holder>, Map<string | undefined, Holder[]>>()

  constructor(reference: Reference<Content, Holder>) {
    this.reference = reference
  }

  get areRegionsEqual(): (a: Project, b: Project) => boolean {
    return this.reference.areRegionsEqual
  }

  /** What the project still lacks, and what seems lost if somebody looks for it once more. */
  findMissing(project: Project, isLookedFor: (lost: Content) => boolean): readonly Content[] {
    const { isMissing } = this.reference
    return this.find(project, (content) => isMissing(content) || (!content.isLoaded && isLookedFor(content)))
  }

  /** One content for each id, what sounds first before the others. */
  find(project: Project, test: (content: Content) => boolean): readonly Content[] {
    const { contentOf, regionsOf } = this.reference
    const found = new Map<string, Content>()
    const regions = project.tracks.values.flatMap((track) => regionsOf(track).values)
    const places = collect(regions, (region) => {
      const content = contentOf(region)
      return content && test(content) ? { content, startBeat: region.startBeat } : undefined
    })
    for (const { content } of places.sort((a, b) => a.startBeat - b.startBeat)) {
      if (!found.has(content.id)) found.set(content.id, content)
    }
    return [...found.values()]
  }

  /** Fills every region that waits for this content; once the service has it, all others learn so. */
  put(content: Content): Command<void> {
    const { contentOf, share, withContent } = this.reference
    return program(
      function* (this: RegionContent<Content, Holder>) {
        const project = yield* new GetProject()
        const regionsOf = (track: Track) => this.regionsWith(content.id, track)
        const filled = this.fill(project, regionsOf, (lacking) =>
          isTrueOf(content, lacking) ? content : undefined,
        )
        if (filled !== project) yield* new SetProject(filled)
        if (!share || !content.isLoaded || content.isDirty) return
        for (const track of project.tracks.values) {
          for (const region of regionsOf(track)) {
            if (!contentOf(region)?.isDirty) continue
            yield* share({ trackId: track.id, regionId: region.id }, withContent(region, content, track))
          }
        }
      }.bind(this),
    )
  }

  /** The project with the content that is known already, be it loaded or lost. */
  hydrate(project: Project, resources: ResourcesState): Project {
    const { type, isMissing, regionsOf } = this.reference
    const find = (content: Content) => {
      const known = resources.getResource(type, content.id)
      return known && !isMissing(known) && isTrueOf(known, content) ? known : undefined
    }
    return this.fill(project, (track) => regionsOf(track).values, find)
  }

  /**
   * Gives regions that lack their content what `find` has for it. Their server id stays: everybody has to learn
   * that from the journal.
   */
  private fill(
    project: Project,
    regionsOf: (track: Track) => readonly Holder[],
    find: (content: Content) => Content | undefined,
  ): Project {
    const { contentOf, isMissing, withContent } = this.reference
    const tracks = project.tracks.mapValues((track) => {
      const filled = collect(regionsOf(track), (region) => {
        const content = contentOf(region)
        // What seemed lost may have been found for another region.
        const isLacking = content && (isMissing(content) || !content.isLoaded)
        const found = isLacking ? find(content) : undefined
        if (!found) return undefined
        const changed = withContent(region, found.copy({ serverId: content?.serverId }), track)
        return changed === region ? undefined : changed
      })
      return track.updateRegions(filled)
    })
    return tracks === project.tracks ? project : project.copy({ tracks })
  }

  /** A project that is opened takes in thousands of contents, so each track is searched only after it has changed. */
  private regionsWith(id: string, track: Track): readonly Holder[] {
    const regions = this.reference.regionsOf(track)
    const index =
      this.indexes.get(regions) ??
      Map.groupBy(regions.values, (region) => this.reference.contentOf(region)?.id)
    this.indexes.set(regions, index)
    return index.get(id) ?? []
  }
}

/** What seemed lost may have been sent since. */
const isTrueOf = (found: StoredContent, lacking: StoredContent) =>
  found.isLoaded || found.serverId === lacking.serverId
