/** Numbers too small to hear slow the processor down a hundredfold when a filter rings out into them. */
export const withoutDenormals = (value: number): number => (Math.abs(value) < 1e-20 ? 0 : value)
