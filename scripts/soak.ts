import { existsSync, readFileSync } from 'node:fs'
import { findDifferences, type Recording } from '@quavella/service/testing/Recording'
import { runVitest } from './runVitest.ts'

// `npm run soak -- 10` spends ten minutes on what can go wrong between people and the service. What does go wrong is
// kept in a file, and `npm run soak -- <file>` plays that again.
const [what = '5'] = process.argv.slice(2)
if (existsSync(what)) playAgain(what)
else {
  process.env.QUAVELLA_SECONDS = String(Number(what) * 60)
  const tests = ['convergence', 'refusals', 'survival', 'replayJournal', 'mischief']
  process.exitCode = runVitest(['run', '--silent', '--reporter=verbose', ...tests])
}

async function playAgain(file: string) {
  const recording: Recording = JSON.parse(readFileSync(file, 'utf8'))
  const differences = await findDifferences(recording)
  console.log(`${recording.entries.length} entries, made with QUAVELLA_SEED=${recording.seed}`)
  console.log(differences.join('\n') || 'All have the same project.')
  process.exitCode = differences.length > 0 ? 1 : 0
}
