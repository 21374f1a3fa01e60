import { stat } from 'node:fs/promises'

/** Whether the file has been left alone since this time; false for one that was taken away meanwhile. */
export const isWrittenBefore = (path: string, time: number): Promise<boolean> =>
  stat(path).then(
    ({ mtimeMs }) => mtimeMs < time,
    () => false,
  )
