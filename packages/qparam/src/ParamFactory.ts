/*
 * Describes a parameter once, so that controls can work with positions from 0 to 1 and ready
 * texts. The constructor fills in defaults, builds the range and settles the step size, or throws
 * if the step options do not work out. A value becomes a share of the range and then, through the
 * slope's `descale`, a position; `scale` leads the same way back. Current values are not kept here
 * but passed in.
 */
import type { ITempo } from '@quavella/qtime/ITempo'
import { type Formatter, formatter0 } from './formatters.ts'
import { INumRange } from './INumRange.ts'
import { type ParamSlope, paramSlopeLinear } from './ParamSlope.ts'
import type { ValueScale } from './ValueScale.ts'

type ParamFactoryType = 'Num' | 'Bool'

/** The current value of another parameter of the same effect, by its name. */
export type ParamLookup = (name: string) => number | undefined

export type FxAwareFormatter = (value: number, lookup: ParamLookup, tempo: ITempo) => string

interface Options {
  displayName?: string
  min?: number
  max?: number
  value?: number
  formatter?: Formatter
  fxAwareFormatter?: FxAwareFormatter
  slope?: ParamSlope
  options?: ReadonlyMap<string, number>
  type?: ParamFactoryType
  stepSize?: number
  /** Wins over `stepSize`. */
  stepCount?: number
}

/** The definition of a parameter: its range and default, and how a control scales and shows it. */
export class ParamFactory {
  /**
   * Can call `bool` here because static methods exist before static fields are evaluated, and the
   * function `stepSize` below is hoisted.
   */
  static readonly paramOnFactory = ParamFactory.bool('on', true)

  readonly name: string
  readonly displayName: string
  readonly min: number
  readonly max: number
  /** The default. */
  readonly value: number
  readonly formatter: Formatter
  readonly fxAwareFormatter: FxAwareFormatter | undefined
  readonly slope: ParamSlope
  /** Values to choose from, by their labels. */
  readonly options: ReadonlyMap<string, number> | undefined
  readonly type: ParamFactoryType
  readonly range: INumRange
  readonly stepSize: number | undefined
  readonly scale: ValueScale

  constructor(name: string, options: Options = {}) {
    this.name = name
    this.displayName = options.displayName ?? name
    this.min = options.min ?? 0
    this.max = options.max ?? 1
    this.value = options.value ?? 0
    this.formatter = options.formatter ?? formatter0
    this.fxAwareFormatter = options.fxAwareFormatter
    this.slope = options.slope ?? paramSlopeLinear
    this.options = options.options
    this.type = options.type ?? 'Num'
    this.range = new INumRange(this.min, this.max)
    // Calls the function at the end of the module, not the field; it needs the range built just
    // before.
    this.stepSize = stepSize(options, this.range)
    // Arrow functions keep `this`, so the two conversions can be handed on without the factory.
    this.scale = {
      normalize: (value) => this.normalizeValue(value),
      denormalize: (position) => this.denormalizeValue(position),
    }
  }

  static bool(name: string, on: boolean): ParamFactory {
    // The range stays at the default 0 to 1, whose ends stand for off and on.
    return new ParamFactory(name, { type: 'Bool', value: on ? 1 : 0 })
  }

  /** The position of a control, 0 to 1. */
  normalizeValue(value: number): number {
    // From -60 to 0 with a square slope, -45 is the share 0.25 and the position 0.5. Nothing is
    // clamped here: the linear slope lets a value outside the range give a position outside 0 to
    // 1. `max` must differ from `min`, as their difference is the divisor.
    return this.slope.descale((value - this.min) / (this.max - this.min))
  }

  denormalizeValue(position: number): number {
    return this.min + this.slope.scale(position) * (this.max - this.min)
  }

  formatValue(value: number, lookup: ParamLookup, tempo: ITempo): string {
    // Falls back to the plain formatter where there is no aware one. An empty text from the aware
    // one would stand, since `??` only passes over null and undefined.
    return this.fxAwareFormatter?.(value, lookup, tempo) ?? this.formatter(value)
  }

  toString(): string {
    return `ParamFactory{name: ${this.name}, value: ${this.value}}`
  }
}

/**
 * Gives undefined for a parameter without steps. A count is turned into a size by division, so it
 * fits by construction; a given size has to be checked.
 */
function stepSize({ stepCount, stepSize }: Options, range: INumRange): number | undefined {
  if (stepCount !== undefined) {
    if (stepCount <= 0) throw new RangeError('Step count must be positive')
    return range.length / stepCount
  }
  // Scaled on both sides, since 2.4 / 0.1 is not a whole number in doubles.
  if (stepSize !== undefined && ((range.length * 1e6) / (stepSize * 1e6)) % 1 !== 0) {
    // A size of 0 ends up here as well, since Infinity % 1 is NaN.
    throw new RangeError(`Step size ${stepSize} does not fit evenly into range ${range}`)
  }
  return stepSize
}
