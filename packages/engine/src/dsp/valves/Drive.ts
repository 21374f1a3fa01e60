import { decibelsToGain } from '../decibels.ts'
import type { Stock } from '../Stock.ts'
import { type Bend, bendFrom, bendSample } from './Bend.ts'
import type { Curve } from './curves.ts'
import { Distortion } from './Distortion.ts'

const usualPeak = 0.3
/** A bent wave is louder than a round one with the same peaks. */
const fullness = 0.55

/** A distortion behind which a sound of usual level is about as loud as before, however hard it is driven. */
export class Drive extends Distortion {
  private readonly curve: Bend

  constructor(stock: Stock, curve: Curve) {
    const bend = bendFrom(stock, curve)
    super(bend)
    this.curve = bend
  }

  tune(decibels: number): void {
    this.drive = decibelsToGain(decibels)
    const driven = usualPeak * this.drive
    const bent = (bendSample(this.curve, driven) - bendSample(this.curve, -driven)) / 2
    this.bent = (usualPeak / bent) * (fullness + (1 - fullness) * Math.min(1, bent / driven))
  }
}
