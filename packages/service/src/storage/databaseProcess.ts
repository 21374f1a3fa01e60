/*
 * Runs the database task that its arguments name and prints the result as JSON; a failure's
 * message goes to stderr with exit code 1.
 */
import { setPriority } from 'node:os'
import { databaseTasks } from './databaseTasks.ts'

// Answers to requests come first.
setPriority(10)

const [task, folder = '', date = ''] = process.argv.slice(2)
try {
  process.stdout.write(JSON.stringify(databaseTasks[task as keyof typeof databaseTasks](folder, date)))
} catch (error) {
  process.stderr.write((error as Error).message)
  process.exitCode = 1
}
