import { closeSync, copyFileSync, fsyncSync, openSync } from 'node:fs'

/** For small files within a transaction: when it returns, the copy survives a power cut. */
export function copyNow(source: string, target: string) {
  copyFileSync(source, target)
  const copy = openSync(target, 'r+')
  fsyncSync(copy)
  closeSync(copy)
}
