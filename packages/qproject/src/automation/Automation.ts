import { ParamPath } from '@quavella/qparam/ParamPath'
import type { ValueScale } from '@quavella/qparam/ValueScale'
import { object, text } from '@quavella/qutils/codecs'
import { valueData } from '@quavella/qutils/data'
import type { JsonObject } from '@quavella/qutils/json'
import { APoint } from './APoint.ts'
import { isLinearCurve, sampleSegment } from './AutomationCurve.ts'

const inOrder = (a: APoint, b: APoint) => a.beat - b.beat || a.pairOrder - b.pairOrder

/** The course of one parameter along the time line. */
export class Automation extends valueData<{
  path: ParamPath
  enabled: boolean
  /** By beat; at most two share one, which makes a jump. */
  points: readonly APoint[]
}>() {
  static fromList(path: ParamPath, enabled: boolean, points: Iterable<APoint>): Automation {
    return new Automation({ path, enabled, points: [] }).addPoints(points)
  }

  static fromJson(json: JsonObject): Automation {
    const stored = object.read(json.points)
    const points = Object.keys(stored).map((name) => APoint.fromJson(object.read(stored[name])))
    const enabled = typeof json.enabled === 'boolean' ? json.enabled : true
    return Automation.fromList(ParamPath.parse(text.read(json.path)), enabled, points.sort(inOrder))
  }

  toJson(): JsonObject {
    const points = Object.fromEntries(this.points.map((point) => [point.id, point.toJson()]))
    return { path: this.path.key, enabled: this.enabled, points }
  }

  /**
   * A new point takes the leaving side of its beat. A known one moves and keeps its side.
   * The point that it meets there moves to the other side; a third one is lost.
   */
  addOrReplacePoint(point: APoint): Automation {
    return this.addPoints([point])
  }

  private addPoints(added: Iterable<APoint>): Automation {
    const pairs = new PointPairs(this.points)
    for (const point of added) pairs.put(point)
    return this.copy({ points: pairs.inOrder() })
  }

  /** The points with straight segments instead of bent ones; `scale` is the parameter's. */
  sampledPoints(scale: ValueScale): readonly APoint[] {
    const isBent = (point: APoint, index: number) =>
      !isLinearCurve(point.precedingCurve) && index > 0 && this.points[index - 1]?.beat !== point.beat
    if (!this.points.some(isBent)) return this.points
    return this.points.flatMap((point, index) => {
      const straight = point.copy({ precedingCurve: 0 })
      if (!isBent(point, index)) return [straight]
      // Beats are rounded: in a short segment several samples can share one, or that of an end.
      const from = this.points[index - 1] as APoint
      const between = new Map(sampleSegment(from, point, scale).map((sample) => [sample.beat, sample]))
      between.delete(from.beat)
      between.delete(point.beat)
      return [...between.values(), straight]
    })
  }
}

/** The points of an automation while some are added. */
class PointPairs {
  private readonly byBeat = new Map<number, APoint[]>()
  private readonly byId = new Map<string, APoint>()

  constructor(points: Iterable<APoint>) {
    for (const point of points) this.set(point.beat, [...(this.byBeat.get(point.beat) ?? []), point])
  }

  put(point: APoint): void {
    const known = this.byId.get(point.id)
    if (known) {
      const others = this.byBeat.get(known.beat) ?? []
      this.set(
        known.beat,
        others.filter(({ id }) => id !== point.id),
      )
    }
    const there = this.byBeat.get(point.beat) ?? []
    const arrives = known?.pairOrder === 0
    this.set(point.beat, arrives ? [point, ...there.slice(-1)] : [...there.slice(0, 1), point])
  }

  inOrder(): APoint[] {
    return [...this.byBeat.values()].flat().sort(inOrder)
  }

  private set(beat: number, points: readonly APoint[]): void {
    for (const { id } of this.byBeat.get(beat) ?? []) this.byId.delete(id)
    const placed = points.map((point, pairOrder) =>
      point.pairOrder === pairOrder ? point : point.copy({ pairOrder }),
    )
    this.byBeat.set(beat, placed)
    for (const point of placed) this.byId.set(point.id, point)
  }
}
