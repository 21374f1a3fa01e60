/*
 * Runs the copy and check tasks on a real database in a temporary folder, and looks at which
 * copies remain and what they hold.
 */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { Database } from './Database.ts'
import { copyDates, copyPath } from './databaseCopies.ts'
import { databaseTasks } from './databaseTasks.ts'

test('the last copies stay, each of them whole', () => {
  const folder = mkdtempSync(join(tmpdir(), 'quavella-'))
  const database = new Database(folder, ['CREATE TABLE notes (text TEXT NOT NULL) STRICT'])
  onTestFinished(() => {
    database.close()
    rmSync(folder, { recursive: true })
  })
  for (let day = 1; day <= 5; day++) {
    database.run('INSERT INTO notes VALUES (?)', `${day}`)
    databaseTasks.copy(folder, `2026-12-0${day}`)
    // The service was stopped over the next one.
    writeFileSync(copyPath(folder, 'unfinished'), 'half of a copy')
  }
  // The loop also leaves a fragment after its last copy, which no later copy has written over yet.
  rmSync(copyPath(folder, 'unfinished'))
  const names = readdirSync(join(folder, 'copies')).sort()
  expect(names).toEqual([3, 4, 5].map((day) => `quavella-2026-12-0${day}.db`))

  database.run('DELETE FROM notes')
  database.run('ATTACH ? AS copy', copyPath(folder, '2026-12-04'))
  // That copy was made after four inserts; emptying the live table leaves it alone.
  expect(database.all('SELECT text FROM copy.notes')).toHaveLength(4)
  expect(databaseTasks.check(folder)).toEqual([])

  // A machine without a battery begins at any date.
  databaseTasks.copy(folder, '2000-01-01')
  // The date just copied is exempt from clearing: of the others the latest two stay, so 2026-12-03
  // goes although 2000-01-01 is older.
  expect(copyDates(folder)).toEqual(['2026-12-05', '2026-12-04', '2000-01-01'])
})
