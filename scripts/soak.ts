import { runVitest } from './runVitest.ts'

// `npm run soak -- 10` spends ten minutes on what can go wrong between people and the service.
const minutes = Number(process.argv[2] ?? 5)
process.env.QUAVELLA_SECONDS = String(minutes * 60)
process.env.QUAVELLA_KILLS = String(minutes * 20)
process.exitCode = runVitest(['run', '--silent=false', 'convergence', 'survival'])
