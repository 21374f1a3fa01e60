/**
 * What became of something that was to be shared. Without a share sheet files are saved, and addresses copied, which
 * the browser may refuse.
 */
type Sharing = 'shared' | 'dismissed' | 'saved' | 'copied' | 'refused'

/** Hands things to other apps. A browser opens its share sheet only soon after a tap. */
export class ShareService {
  async shareXFiles(files: readonly File[]): Promise<Sharing> {
    const sharing = await openShareSheet({ files: [...files] })
    if (sharing) return sharing
    for (const file of files) save(file)
    return 'saved'
  }

  async shareUri(url: string): Promise<Sharing> {
    const sharing = await openShareSheet({ url })
    if (sharing) return sharing
    try {
      // There is no clipboard at all on an address that isn't secure.
      await navigator.clipboard.writeText(url)
      return 'copied'
    } catch {
      return 'refused'
    }
  }
}

/** Answers nothing where there is no share sheet, or none now. */
async function openShareSheet(content: ShareData): Promise<Sharing | undefined> {
  if (!navigator.canShare?.(content)) return undefined
  try {
    await navigator.share(content)
    return 'shared'
  } catch (error) {
    return error instanceof DOMException && error.name === 'AbortError' ? 'dismissed' : undefined
  }
}

function save(file: File): void {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(file)
  link.download = file.name
  link.click()
  // The browser reads the file after the click.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}
