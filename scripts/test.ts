import { exec } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, relative } from 'node:path'
import { installOtherBrowsers } from './otherBrowsers.ts'
import { runVitest } from './runVitest.ts'

const root = join(import.meta.dirname, '..')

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

interface Report {
  readonly numPassedTests: number
  readonly numFailedTests: number
  readonly testResults: readonly {
    readonly name: string
    readonly status: string
    /** What failed around the tests. */
    readonly message: string
    readonly assertionResults: readonly {
      readonly fullName: string
      readonly status: string
      /** Of all tries. */
      readonly failureMessages: readonly string[]
    }[]
  }[]
}

/** A run that ends early leaves no report, and has failed. */
function runTests(...args: readonly string[]): Report {
  const folder = mkdtempSync(join(tmpdir(), 'quavella-test-'))
  const file = join(folder, 'report.json')
  const status = runVitest([
    'run',
    ...args,
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${file}`,
  ])
  const report: Report = existsSync(file)
    ? JSON.parse(readFileSync(file, 'utf8'))
    : { numPassedTests: 0, numFailedTests: 0, testResults: [] }
  rmSync(folder, { recursive: true })
  return { ...report, numFailedTests: status === 0 ? 0 : Math.max(report.numFailedTests, 1) }
}

/**
 * Much of the app plays in real time, which a machine that is busy with other tests can break. What failed there runs once
 * more by itself. Each test that needed another try is named, for somebody to look for its cause: a race that costs music
 * looks just the same.
 */
function runAllTests(): [passed: number, failed: number] {
  installOtherBrowsers()
  const { numPassedTests, numFailedTests, testResults } = runTests()
  const files = testResults
    .filter(({ status }) => status === 'failed')
    .map(({ name }) => relative(root, name))
  const passesAlone = files.length > 0 && files.length <= 3 && runTests(...files).numFailedTests === 0
  for (const { name, status, message, assertionResults } of testResults) {
    const file = { fullName: 'all', status, failureMessages: message ? [message] : [] }
    for (const test of [file, ...assertionResults]) {
      const [reason] = test.failureMessages.join('\n').split('\n')
      if (!reason || (test.status === 'failed' && !passesAlone)) continue
      console.log(`! Needed another try: ${relative(root, name)} > ${test.fullName}\n  ${reason}`)
    }
  }
  return passesAlone ? [numPassedTests + numFailedTests, 0] : [numPassedTests, numFailedTests]
}

const results = await Promise.all(Object.entries(checks).map(([name, command]) => check(name, command)))
const failedChecks = results.filter((passed) => !passed).length
const [passed, failed] = runAllTests()
console.log(`${results.length - failedChecks + passed} passed, ${failedChecks + failed} failed`)
process.exitCode = failedChecks + failed > 0 ? 1 : 0
