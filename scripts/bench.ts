import { runVitest } from './runVitest.ts'

// `npm run bench -- freedux` runs only the benchmarks whose path holds that word.
process.exitCode = runVitest(['bench', '--run', '--silent=false', ...process.argv.slice(2)])
