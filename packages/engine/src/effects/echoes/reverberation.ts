import type { DryWet } from '../../dsp/DryWet.ts'
import type { Resting } from '../../dsp/Resting.ts'
import type { Outlet } from '../../dsp/reverbs/Outlet.ts'
import { clear } from '../../dsp/sound.ts'
import type { Processor } from '../controlledEffect.ts'

/** An effect that adds its reverberation to the sound, unless a room that others share does. */
export const reverberation = (
  blend: DryWet,
  outlet: Outlet,
  reverb: Resting,
  tune: () => void,
): Processor => ({
  outlet,
  tune,
  process(left, right, frames) {
    const leaves = outlet.letOut(left, right, frames)
    if (leaves && reverb.rests && blend.leavesDry) return
    blend.keep(left, right, frames)
    if (leaves) clear(left, right, frames)
    reverb.process(left, right, frames)
    blend.blend(left, right, frames)
  },
  reset() {
    outlet.reset()
    reverb.reset()
    blend.reset()
  },
})
