/** What a touch gives an instrument, whatever is stored of it. */
export const touchVelocity = 90 / 127
