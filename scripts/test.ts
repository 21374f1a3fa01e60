import { exec } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { installOtherBrowsers } from './otherBrowsers.ts'
import { runVitest } from './runVitest.ts'

const checks = {
  'format and lint': 'biome check --error-on-warnings --colors=off',
  types: 'tsc',
  'types of the rooms that run everywhere': 'tsc -p tsconfig.portable.json',
  'unused files, exports, dependencies, and cycles':
    'knip --files --exports --dependencies --cycles --include-subpath-exports',
}

const check = (name: string, command: string): Promise<boolean> =>
  new Promise((resolve) => {
    exec(command, (error, output, errors) => {
      console.log(error ? `✗ ${name}\n${output}${errors}` : `✓ ${name}`)
      resolve(!error)
    })
  })

/** The numbers of tests that passed and failed; a run that ends early leaves no report and has failed. */
function runTests(): [passed: number, failed: number] {
  const folder = mkdtempSync(join(tmpdir(), 'quavella-test-'))
  const report = join(folder, 'report.json')
  installOtherBrowsers()
  const status = runVitest(['run', '--reporter=default', '--reporter=json', `--outputFile.json=${report}`])
  const counts = existsSync(report) ? JSON.parse(readFileSync(report, 'utf8')) : {}
  rmSync(folder, { recursive: true })
  const { numPassedTests = 0, numFailedTests = 0 } = counts
  return [numPassedTests, status === 0 ? 0 : Math.max(numFailedTests, 1)]
}

const results = await Promise.all(Object.entries(checks).map(([name, command]) => check(name, command)))
const failedChecks = results.filter((passed) => !passed).length
const [passed, failed] = runTests()
console.log(`${results.length - failedChecks + passed} passed, ${failedChecks + failed} failed`)
process.exitCode = failedChecks + failed > 0 ? 1 : 0
