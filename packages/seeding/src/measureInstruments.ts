import { inParallel } from './inParallel.ts'
import { kits } from './kits.ts'
import { otherInstruments } from './otherInstruments.ts'
import { recordedInstruments } from './recordedInstruments.ts'
import { sungInstruments } from './sungInstruments.ts'

/** Prints what ears would notice of the instruments with these ids, or of all that play melodies, and all drum kits. */
export async function measureInstruments(wanted: readonly string[]): Promise<void> {
  const melodic = [recordedInstruments, otherInstruments, sungInstruments].flatMap(Object.keys)
  const isWanted = (id: string) => (wanted.length > 0 ? wanted.includes(id) : !id.startsWith('preview-'))
  await printFindings('measureKit', Object.keys(kits).filter(isWanted))
  await printFindings('measureInstrument', melodic.filter(isWanted))
}

async function printFindings(task: 'measureKit' | 'measureInstrument', ids: readonly string[]) {
  if (ids.length === 0) return
  const findings = await inParallel(
    task,
    ids.map((id) => [id]),
  )
  console.table(Object.fromEntries(findings.map(({ id, ...rest }) => [id, rest])))
}
