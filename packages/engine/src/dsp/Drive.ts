import { bendFrom } from './Bend.ts'
import type { Curve } from './curves.ts'
import { Distortion } from './Distortion.ts'
import { decibelsToGain } from './decibels.ts'
import type { Stock } from './Stock.ts'

const usualPeak = 0.3
/** A bent wave is louder than a round one with the same peaks. */
const fullness = 0.55

/** A distortion behind which a sound of usual level is about as loud as before, however hard it is driven. */
export class Drive extends Distortion {
  private readonly curve: Curve

  constructor(stock: Stock, curve: Curve) {
    super(bendFrom(stock, curve))
    this.curve = curve
  }

  tune(decibels: number): void {
    this.drive = decibelsToGain(decibels)
    const driven = usualPeak * this.drive
    const bent = (this.curve(driven) - this.curve(-driven)) / 2
    this.bent = (usualPeak / bent) * (fullness + (1 - fullness) * Math.min(1, bent / driven))
  }
}
