import { CompositeProgress } from '@quavella/qapirequest/CompositeProgress'
import type { StretchOptions } from '../../../song/timestretch/TimestretchService.ts'
import { tellFailure } from '../../../ui/error_reporting/tellFailure.ts'
import { ProgressIndicatorArea } from '../../../ui/modal/ProgressIndicatorArea.tsx'
import type { SnackBarService } from '../../../ui/snack_bar/SnackBarService.tsx'

interface Needs {
  readonly snackBarService: SnackBarService
  readonly title: string
  readonly adjustsAudio: boolean
  readonly change: (options: StretchOptions) => Promise<void>
}

/** Changes the song below a sheet that shows how far that is. Answers false when the user, or a failure, ended it. */
export async function stretchSong({ snackBarService, title, adjustsAudio, change }: Needs): Promise<boolean> {
  const cancellation = new AbortController()
  const progress = new CompositeProgress()
  const sheet = ProgressIndicatorArea.showAsModalBottomSheet({
    title,
    progress: progress.onProgress,
    onCancel(close) {
      cancellation.abort()
      close()
    },
  })
  const hasChanged = await tellFailure(snackBarService, () =>
    change({ adjustsAudio, progress, cancelToken: cancellation.signal }),
  )
  sheet.close()
  return hasChanged && !cancellation.signal.aborted
}
