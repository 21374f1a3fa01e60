/** As `withoutDenormals`, for a filter's whole memory. Returning no number, it costs no memory either. */
export function dropDenormals(state: Float64Array): void {
  for (let i = 0; i < state.length; i++) if (Math.abs(state[i] as number) < 1e-20) state[i] = 0
}
