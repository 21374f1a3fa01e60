import { Ancestor } from '@quavella/qproject/content/Ancestor'
import type { NoteBlob } from '@quavella/qproject/content/NoteBlob'
import { NoteData } from '@quavella/qproject/content/NoteData'
import type { Project } from '@quavella/qproject/project/Project'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import type { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'

/** The loop in the project's tempo and key. One that must not be stretched keeps tempo 0. */
export function adjustToProject(loop: Loop1, project: Project): Loop1 {
  const key = project.key ? loop.key?.transposeIntoTargetKey(project.key) : loop.key
  return loop.copy({ key, bpm: loop.bpm === 0 ? 0 : project.bpm })
}

/** Says what content was made of, so that it can be made anew for another tempo or key. */
export const ancestorOf = ({ id, targetChord, bpm }: Loop1): Ancestor =>
  new Ancestor({ loopId: id, chord: targetChord, shouldNotStretch: bpm === 0 })

/** The notes of a loop in the project's key. */
export function fitNotes(loop: Loop1, stored: NoteBlob, project: Project): NoteData {
  const adjusted = adjustToProject(loop, project)
  const ancestor = ancestorOf(adjusted)
  const blob = stored.shiftForTrackType(loop.trackType)
  const { catalogueKey, key, lowestTransposition } = adjusted
  if (!catalogueKey) return new NoteData({ id: createUuid(), blob, ancestor })
  const deltaPitch = catalogueKey.semiDiffTo(key, lowestTransposition)
  return new NoteData({
    id: createUuid(),
    blob: blob.modifyNotes(new Set(blob.notes.map(({ id }) => id)), { deltaPitch }),
    ancestor: ancestor.copy({ chord: project.key && key?.tonicChord }),
  })
}
