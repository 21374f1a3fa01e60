/*
 * Gathers the ids of four tables of instruments and makes one by its id. The table decides how its
 * samples come about; writeInstrument then writes them.
 */
import { writeInstrument } from './keyMaps.ts'
import { kits } from './kits.ts'
import { otherInstruments } from './otherInstruments.ts'
import { recordedInstruments } from './recordedInstruments.ts'
import { recordInstrument } from './recordInstrument.ts'
import { recordKit } from './recordKit.ts'
import { sungInstruments } from './sungInstruments.ts'

export const instrumentIds: readonly string[] = [
  ...Object.keys(kits),
  ...Object.keys(recordedInstruments),
  ...Object.keys(otherInstruments),
  ...Object.keys(sungInstruments),
]

export async function makeInstrument(id: string): Promise<void> {
  const [kit, recorded] = [kits[id], recordedInstruments[id]]
  const make = otherInstruments[id] ?? sungInstruments[id]
  // Kits go before recorded instruments, and those before the other two tables, so an id standing
  // twice would be made from the first.
  if (kit) await writeInstrument(id, await recordKit(kit))
  else if (recorded) await writeInstrument(id, await recordInstrument(recorded))
  else if (make) await writeInstrument(id, await make())
  else throw new Error(`No instrument ${id}`)
}
