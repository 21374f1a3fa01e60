/** Where something is after so many seconds, and whether it has come to rest. */
export interface Simulation {
  position(seconds: number): number
  isDone(seconds: number): boolean
}

/** A speed in pixels per second below which nothing moves visibly. */
export const restSpeed = 20

const restDistance = 0.5
const stiffness = 500
const frequency = Math.sqrt(stiffness)

/** What a free fling keeps of its speed in each second, as a natural logarithm. */
const freeDecay = Math.log(0.135)

/** A critically damped spring of mass 1: from rest it reaches its target without swinging past it. */
export function spring(from: number, target: number, velocity: number): Simulation {
  const distance = from - target
  const drive = velocity + frequency * distance
  const away = (seconds: number) => (distance + drive * seconds) * Math.exp(-frequency * seconds)
  const speed = (seconds: number) => drive * Math.exp(-frequency * seconds) - frequency * away(seconds)
  return {
    position: (seconds) => target + away(seconds),
    isDone: (seconds) => Math.abs(away(seconds)) < restDistance && Math.abs(speed(seconds)) < restSpeed,
  }
}

/** Where a free fling would end. */
export const projectedEnd = (from: number, velocity: number): number => from - velocity / freeDecay

const glide = (from: number, velocity: number, decay: number, seconds: number) =>
  from + (velocity * (Math.exp(decay * seconds) - 1)) / decay

/** A fling that friction brings to rest at `target`, which lies ahead of it. */
export function friction(from: number, target: number, velocity: number): Simulation {
  const lastVelocity = Math.sign(velocity) * restSpeed
  const decay = (lastVelocity - velocity) / (target - from)
  const duration = Math.log(lastVelocity / velocity) / decay
  return {
    position: (seconds) => (seconds < duration ? glide(from, velocity, decay, seconds) : target),
    isDone: (seconds) => seconds >= duration,
  }
}

/** A free fling that runs past `edge` and springs back to it. */
export function bounce(from: number, edge: number, velocity: number): Simulation {
  const impact = velocity + freeDecay * (edge - from)
  const arrival = Math.log(impact / velocity) / freeDecay
  const rebound = spring(edge, edge, impact)
  return {
    position: (seconds) =>
      seconds < arrival ? glide(from, velocity, freeDecay, seconds) : rebound.position(seconds - arrival),
    isDone: (seconds) => seconds >= arrival && rebound.isDone(seconds - arrival),
  }
}
