/**
 * By how much the strength of a drum's recording may differ from its note's velocity, as no hand strikes twice the same.
 * The engine needs the recordings in between.
 */
export const strengthSpread = 0.18
