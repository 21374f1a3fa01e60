import { readFileSync } from 'node:fs'

type Ranges = Readonly<Record<string, readonly [least: number, most: number, first: number]>>

const file = new URL('../../../acp/src/fx_registry/parameters.jsonl', import.meta.url)

/** The controls of effects and instruments as projects know them. */
export const knownRanges: ReadonlyMap<string, Ranges> = new Map(
  readFileSync(file, 'utf8')
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line)),
)
