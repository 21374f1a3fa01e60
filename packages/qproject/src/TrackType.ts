/** The kind of content that a track holds. */
export type TrackDataType = 'AudioBased' | 'NoteBased' | 'VideoBased' | 'Visual' | 'Veltrix'

/** A kind of track. The type code is stored with the track and stands in journal entries. */
export class TrackType {
  static readonly guitar = new TrackType('g', 'Guitar', 'AudioBased')
  static readonly vocals = new TrackType('v', 'Vocals', 'AudioBased')
  static readonly loop = new TrackType('t', 'Loop', 'AudioBased')
  static readonly drums = new TrackType('d', 'Drums', 'NoteBased')
  static readonly drummer = new TrackType('r', 'Drummer', 'NoteBased')
  static readonly keyboard = new TrackType('k', 'Keyboard', 'NoteBased')
  static readonly sampler = new TrackType('p', 'Sampler', 'NoteBased')
  static readonly veltrix = new TrackType('s', 'Veltrix', 'Veltrix')
  static readonly visual = new TrackType('i', 'Visual', 'Visual')
  static readonly video = new TrackType('f', 'Video', 'VideoBased')

  private static readonly all = [
    TrackType.guitar,
    TrackType.vocals,
    TrackType.loop,
    TrackType.drums,
    TrackType.drummer,
    TrackType.keyboard,
    TrackType.sampler,
    TrackType.veltrix,
    TrackType.visual,
    TrackType.video,
  ]

  readonly typeCode: string
  readonly name: string
  readonly dataType: TrackDataType

  private constructor(typeCode: string, name: string, dataType: TrackDataType) {
    this.typeCode = typeCode
    this.name = name
    this.dataType = dataType
  }

  /** "b" is an old code of guitar tracks. */
  static getByCode(code: string): TrackType | undefined {
    return TrackType.all.find((type) => type.typeCode === (code === 'b' ? 'g' : code))
  }
}
