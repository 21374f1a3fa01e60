import { copyDates, copyPath, databasePath } from './databaseCopies.ts'

/** Error codes of SQLite: the file is malformed, or no database. */
const damageCodes = [11, 26]

/** Whether something failed because the database can't be read any more. */
export const isDamage = (error: unknown): boolean =>
  damageCodes.includes(((error as { errcode?: number } | undefined)?.errcode ?? 0) & 0xff)

/** Says what to do about a damaged database, and what in it is damaged where that is known. */
export function describeDamage(folder: string, parts: readonly string[] = []): string {
  const file = databasePath(folder)
  const damage = `The file ${file} is damaged${parts.length > 0 ? ` (${parts.join(', ')})` : ''}.`
  const [date] = copyDates(folder)
  if (!date) return `${damage} Put a copy in its place, or name another folder in QUAVELLA_DATA.`
  return [
    `${damage} There is a copy of ${date}, which lacks what was done after it. To go on with that:`,
    `1. Move ${file}, ${file}-wal and ${file}-shm to another folder, as far as they are there.`,
    `2. Copy ${copyPath(folder, date)} to ${file}.`,
    '3. Start the service again.',
  ].join('\n')
}
