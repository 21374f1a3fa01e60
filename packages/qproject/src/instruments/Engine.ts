/** A family of software instruments, not the sound engine that plays them. */
export class Engine {
  static readonly sampler1 = new Engine('sampler1', 's1')
  static readonly bass808 = new Engine('bass808', '808')
  static readonly synth78 = new Engine('synth78', 's78')
  static readonly synth84 = new Engine('synth84', 's84')

  static readonly all = [Engine.sampler1, Engine.bass808, Engine.synth78, Engine.synth84]

  readonly id: string
  /** How a patch text of this engine ends, after a dot. */
  readonly suffix: string

  private constructor(id: string, suffix: string) {
    this.id = id
    this.suffix = suffix
  }

  static fromId(id: string): Engine | undefined {
    return Engine.all.find((engine) => engine.id === id)
  }

  get isSampled(): boolean {
    return this === Engine.sampler1 || this === Engine.bass808
  }

  toString(): string {
    return `Engine(${this.id})`
  }
}
