/** A pointer that turns at any speed, also backwards. Its speed goes straight to each new one within a block. */
export class Carrier {
  private readonly sampleRate: number
  /** Where it points, in turns. */
  private place = 0
  private speed = Number.NaN

  constructor(sampleRate: number) {
    this.sampleRate = sampleRate
  }

  fill(cosines: Float32Array, sines: Float32Array, frames: number, frequency: number): void {
    const goal = frequency / this.sampleRate
    const from = Number.isNaN(this.speed) ? goal : this.speed
    const angle = 2 * Math.PI * this.place
    const gain = (2 * Math.PI * (goal - from)) / frames
    const turn = 2 * Math.PI * from + gain / 2
    const gainX = Math.cos(gain)
    const gainY = Math.sin(gain)
    let x = Math.cos(angle)
    let y = Math.sin(angle)
    let turnX = Math.cos(turn)
    let turnY = Math.sin(turn)
    for (let i = 0; i < frames; i++) {
      cosines[i] = x
      sines[i] = y
      const before = x
      x = x * turnX - y * turnY
      y = before * turnY + y * turnX
      const turnBefore = turnX
      turnX = turnX * gainX - turnY * gainY
      turnY = turnBefore * gainY + turnY * gainX
    }
    this.place = (this.place + ((from + goal) / 2) * frames) % 1
    this.speed = goal
  }

  reset(): void {
    this.place = 0
    this.speed = Number.NaN
  }
}
