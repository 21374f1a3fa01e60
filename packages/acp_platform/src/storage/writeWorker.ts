import { discard } from '@quavella/engine/audio/discard'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { openFileSystem } from '../openStoredFile.ts'

/** The folder is there. */
export interface FileToWrite {
  readonly folderName: string
  readonly fileName: string
  readonly value: Blob
}

/** Why it couldn't be written. */
export type Refusal = Pick<Error, 'name' | 'message'>

/** Missing in the types of pages. */
type WorkerFileHandle = FileSystemFileHandle & {
  createSyncAccessHandle(): Promise<SyncFile>
  move(folder: FileSystemDirectoryHandle, name: string): Promise<void>
}
interface SyncFile {
  write(bytes: Uint8Array, options: { readonly at: number }): number
  flush(): void
  close(): void
}

const pieceBytes = 2 ** 20

addEventListener('message', async ({ data, ports: [port] }: MessageEvent<FileToWrite>) => {
  const refusal = await writeFile(data).then(
    () => undefined,
    ({ name, message }: Error): Refusal => ({ name, message }),
  )
  port?.postMessage(refusal)
})

/** The file stays as it was until all of the new one is there. */
async function writeFile({ folderName, fileName, value }: FileToWrite): Promise<void> {
  const folder = await (await openFileSystem()).getDirectoryHandle(folderName)
  // No key has such a name, so nobody takes it for a file of theirs.
  const draftName = `${createUuid()}%2F`
  const draft = (await folder.getFileHandle(draftName, { create: true })) as WorkerFileHandle
  try {
    await fill(draft, value)
    await folder.removeEntry(fileName)
    await draft.move(folder, fileName)
  } catch (error) {
    await folder.removeEntry(draftName)
    throw error
  }
}

async function fill(draft: WorkerFileHandle, value: Blob): Promise<void> {
  const content = await draft.createSyncAccessHandle()
  try {
    for (let at = 0; at < value.size; at += pieceBytes) {
      const piece = new Uint8Array(await value.slice(at, at + pieceBytes).arrayBuffer())
      content.write(piece, { at })
      discard(piece)
    }
    content.flush()
  } finally {
    content.close()
  }
}
