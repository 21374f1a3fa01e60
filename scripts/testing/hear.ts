interface Page {
  evaluate<Result>(run: () => Promise<Result>): Promise<Result>
}

/** The loudest that the loudspeaker of the page gives within half a second. */
export const hear = (page: Page): Promise<number> =>
  page.evaluate(async () => {
    const { hear } = globalThis as unknown as { hear: () => AnalyserNode }
    const samples = new Float32Array(hear().fftSize)
    let loudest = 0
    for (let look = 0; look < 20; look++) {
      await new Promise((resolve) => setTimeout(resolve, 25))
      hear().getFloatTimeDomainData(samples)
      for (const sample of samples) loudest = Math.max(loudest, Math.abs(sample))
    }
    return loudest
  })
