// biome-ignore format: the names in their order
const iconNames = [
  'add', 'ai', 'arrowDown', 'arrowLeft', 'arrowLeftSquare', 'arrowRight', 'arrowRightSquare', 'arrowUp',
  'audio', 'automation', 'award1', 'award2', 'award', 'backToStart', 'bass', 'brightness', 'calendar',
  'callEnd', 'callStart', 'camera', 'cancel', 'capture', 'chat2', 'chat', 'chatNew', 'chevronDouble',
  'chevronDown', 'chevronLeft', 'chevronRight', 'chevronUp', 'circleCancel', 'circleMinus', 'circleOk',
  'circlePlus', 'clock', 'cloudSaved', 'computer', 'copy', 'cursorFilled', 'cursorOutlined', 'cut',
  'cycle', 'cycleOne', 'day', 'delete', 'dice', 'discount', 'district', 'download', 'dragDrop',
  'dragLeft', 'dragRight', 'edit', 'education', 'effects', 'eightOhEight', 'effect', 'equalizer', 'erase',
  'exit', 'eyeClosed', 'eyeOpen', 'fadeIn', 'fadeOut', 'faders', 'file', 'fileImport', 'folderAdd',
  'folderClosed', 'folderOpen', 'forward', 'freeze', 'fx', 'gem', 'gift', 'globe', 'grid',
  'guitarElectric', 'headphones', 'heart', 'heartInactive', 'history', 'idea', 'info', 'instrument808',
  'instrumentAmp', 'instrumentBass', 'instrumentBrass', 'instrumentChimes', 'instrumentCowbell',
  'instrumentCymbal', 'instrumentDrums', 'instrumentGuitar', 'instrumentHihat', 'instrumentMic',
  'instrumentPatterns', 'instrumentPiano', 'instrumentStrings', 'instrumentSynth', 'instrumentTom',
  'knob', 'latency', 'lightBulb', 'like', 'link', 'location', 'lockClosed', 'lockOpen', 'lockRotation',
  'mail', 'menuDots', 'menuGrid', 'menuHamburger', 'merge', 'metronome', 'mic', 'micMute', 'midi',
  'midiSettings', 'minus', 'monitoringOff', 'moveHorizontal', 'music', 'mute', 'name', 'network',
  'newWindow', 'night', 'notification', 'ok', 'on', 'oneshot', 'paste', 'pause', 'people', 'phone',
  'picture', 'play', 'point', 'powerOn', 'powerUp', 'projects', 'quantize', 'quote', 'randomize',
  'record', 'recordMode', 'redo', 'refresh', 'repeat', 'resizeBig', 'resizeSmall', 'rewind', 'rockOn',
  'save', 'scale', 'school', 'scissors', 'search', 'send', 'settings', 'share', 'shout', 'smartBass',
  'smartDrums', 'smartMelody', 'smartPiano', 'smartScale', 'snapToGrid', 'speakers', 'spinner', 'split',
  'star', 'stop', 'tablet', 'thumbsUp', 'tools', 'tuner', 'undo', 'upload', 'user', 'userAdd',
  'userRemove', 'video', 'videoCall', 'videoCallMute', 'vocalCleanup', 'voice', 'volumeDown', 'volumeUp',
  'warningSign', 'whiteboard', 'zoomIn', 'zoomOut',
] as const

/** An icon of the app; icons.svg holds the drawings. */
export type TamaroIconName = (typeof iconNames)[number]

/**
 * Turns an icon's name into the words of its file name: a hyphen goes before each capital, which
 * becomes small, and before each run of digits. So 'instrumentGuitar' gives 'instrument-guitar',
 * 'award1' gives 'award-1', and 'instrument808' gives 'instrument-808' with one hyphen, since
 * `\d+` takes the digits together. 'eightOhEight' needs its own case, as the rule would give
 * 'eight-oh-eight' where the data says '808'.
 */
const words = (name: TamaroIconName) =>
  name === 'eightOhEight' ? '808' : name.replace(/[A-Z]|\d+/g, (start) => `-${start.toLowerCase()}`)

/** For names that arrive as data. */
export const TamaroIconName = {
  /** `name` as a preset category holds it, such as "ic-instrument-guitar". */
  fromName: (name: string) => TamaroIconName.fromUrl(`assets/icons/${name}-24.svg`),

  // Works backwards: it spells out the path of one icon after another until one equals `path`, so
  // the rule for names stands only in `words`. The whole path has to match, with folder, "ic-" and
  // "-24.svg". From "ic-award-1", `fromName` makes "assets/icons/ic-award-1-24.svg", which finds
  // 'award1'. Without its "ic-", "instrument-guitar" finds nothing and gives 'add', as does an
  // empty name. Callers thus get an icon that can be drawn for whatever text arrives, but can't
  // tell an unknown name from a real 'add'.
  fromUrl: (path: string): TamaroIconName =>
    iconNames.find((name) => `assets/icons/ic-${words(name)}-24.svg` === path) ?? 'add',

  all: iconNames,
}
