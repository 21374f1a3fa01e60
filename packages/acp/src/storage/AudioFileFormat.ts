const mediaTypes = {
  ogg: 'audio/ogg',
  wav: 'audio/wav',
  mp3: 'audio/mpeg',
  m4a: 'audio/x-m4a',
  mp4: 'audio/mp4',
  flac: 'audio/flac',
  aac: 'audio/aac',
  sraw: 'audio/x-sraw',
}

/** Also the extension of such a file. */
export type AudioFileFormat = keyof typeof mediaTypes | 'unknown'

/** In which the service is asked for audio, and audio is sent that was not recorded here. */
export const preferredAudioFormat = 'ogg'

export const AudioFileFormat = {
  all: [...(Object.keys(mediaTypes) as (keyof typeof mediaTypes)[]), 'unknown'] as readonly AudioFileFormat[],

  /** From an extension in any letter case. */
  fromString(text: string): AudioFileFormat {
    const name = text.toLowerCase()
    return Object.hasOwn(mediaTypes, name) ? (name as AudioFileFormat) : 'unknown'
  },

  /** From the text after the last "." of a file's name. */
  ofFile(name: string): AudioFileFormat {
    return AudioFileFormat.fromString(name.slice(name.lastIndexOf('.') + 1))
  },

  /** Empty when the format is unknown, as browsers have it. */
  toMediaType(format: AudioFileFormat): string {
    return format === 'unknown' ? '' : mediaTypes[format]
  },
}

/** The extension under which audio of a media type is stored and uploaded. */
export function fileExtension(mediaType: string): string | undefined {
  return Object.entries(mediaTypes).find(([, type]) => type === mediaType)?.[0]
}
