import type { FlatAudioRegion, FlatListDifference } from '@quavella/korvane_flat/FlatProject'
import type { AudioContents } from '../audio/AudioContents.ts'
import type { Timeline } from '../time/Timeline.ts'
import { AudioRegionPlayer } from './AudioRegionPlayer.ts'
import { changeRegions } from './changeRegions.ts'
import type { RegionSound } from './RegionSound.ts'

/** The audio regions of one track. */
export class AudioRegionsPlayer {
  /** In order of their starts. */
  private regions: AudioRegionPlayer[] = []
  /** Replaced and removed regions that still fade out. */
  private leaving: AudioRegionPlayer[] = []
  private readonly contents: AudioContents

  constructor(contents: AudioContents) {
    this.contents = contents
  }

  /** `position` is the frame that plays next, none while the transport stands. */
  change(
    difference: FlatListDifference<FlatAudioRegion>,
    timeline: Timeline,
    position: number | undefined,
  ): void {
    const create = (region: FlatAudioRegion) => new AudioRegionPlayer(region, timeline, this.contents)
    this.regions = changeRegions(this.regions, difference, timeline, create, (before, after) => {
      if (position !== undefined) {
        after?.join(position)
        if (before) this.leaveRegion(before, position)
      }
      if (before?.fadingOut) this.leaving.push(before)
    }).sort((a, b) => a.start - b.start)
    this.findSplits()
  }

  /** Orders what will sound in frames `position` to `position + frames`. */
  want(position: number, frames: number): void {
    for (let i = 0; i < this.regions.length; i++) {
      const region = this.regions[i] as AudioRegionPlayer
      if (region.start >= position + frames) break
      region.want(position, frames)
    }
  }

  join(frame: number): void {
    for (const region of this.regions) region.join(frame)
  }

  joinFaded(): void {
    for (const region of this.regions) region.joinFaded()
  }

  leave(frame: number): void {
    for (const region of this.regions) this.leaveRegion(region, frame)
  }

  /** Whether anything was added. */
  play(sound: RegionSound, position: number, frames: number): boolean {
    let played = false
    for (let i = 0; i < this.regions.length; i++) {
      const region = this.regions[i] as AudioRegionPlayer
      if (region.start >= position + frames) break
      if (region.end <= position) continue
      region.play(sound, position, frames)
      played = true
    }
    return played
  }

  /** Adds what a jump or an edit left behind. Whether anything was added. */
  playOut(sound: RegionSound, frames: number): boolean {
    let played = false
    for (let i = 0; i < this.regions.length; i++) {
      const region = this.regions[i] as AudioRegionPlayer
      if (!region.fadingOut) continue
      region.playOut(sound, frames)
      played = true
    }
    let kept = 0
    for (let i = 0; i < this.leaving.length; i++) {
      const region = this.leaving[i] as AudioRegionPlayer
      region.playOut(sound, frames)
      played = true
      if (region.fadingOut) this.leaving[kept++] = region
    }
    this.leaving.length = kept
    return played
  }

  /** Jumps may follow each other faster than sound fades. */
  private leaveRegion(region: AudioRegionPlayer, frame: number): void {
    if (region.fadingOut) this.leaving.push(region.splitOff())
    region.leave(frame)
  }

  private findSplits(): void {
    for (const region of this.regions) {
      region.continuesBefore = false
      region.continuesAfter = false
    }
    for (let i = 1; i < this.regions.length; i++) {
      const before = this.regions[i - 1] as AudioRegionPlayer
      const after = this.regions[i] as AudioRegionPlayer
      if (!before.goesOnIn(after)) continue
      before.continuesAfter = true
      after.continuesBefore = true
    }
  }
}
