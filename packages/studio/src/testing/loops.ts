import { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'
import { type LoopRecord, readLoopRecord } from '@quavella/qv_api_client/catalogues/LoopRecord'

/** A recorded loop of four beats in A minor, at 100 beats a minute, unless told otherwise. */
export const loopNamed = (name: string, fields: Partial<LoopRecord> = {}): Loop1 => {
  const row = [name, name, 1, 'Am', 100, 4, '', 0, 0, [], [], null, 0, 2, 0]
  return Loop1.fromRecord({ ...readLoopRecord(row), ...fields })
}
