/*
 * Decides where the drawing of an icon comes from when its name alone doesn't lead to a Lucide
 * file. The sprite test looks in `ownDrawings` first, then in `lucideNames`, and otherwise turns
 * the name into kebab case, so 'arrowDown' needs no entry. Where both could serve, our own drawing
 * wins: 'heart' is ours and filled, while 'heartInactive' takes Lucide's outline. Two icons may
 * share one drawing, as 'idea' and 'lightBulb' do. The app itself reads only icons.svg, so a
 * change here shows once the sprite is written anew. The types refuse unknown icon names but don't
 * report a forgotten one.
 */
import type { TamaroIconName } from './TamaroIconName.ts'

/** Icons that Lucide draws under another name. */
export const lucideNames: Partial<Record<TamaroIconName, string>> = {
  add: 'plus',
  ai: 'sparkles',
  arrowLeftSquare: 'square-arrow-left',
  arrowRightSquare: 'square-arrow-right',
  audio: 'audio-lines',
  automation: 'spline',
  award1: 'trophy',
  award2: 'badge-check',
  bass: 'clef-bass',
  brightness: 'sun-medium',
  callEnd: 'phone-off',
  callStart: 'phone',
  cancel: 'x',
  chat2: 'messages-square',
  chat: 'message-circle',
  chatNew: 'message-circle-plus',
  chevronDouble: 'chevrons-up-down',
  circleCancel: 'circle-x',
  circleOk: 'circle-check',
  cloudSaved: 'cloud-check',
  computer: 'laptop',
  cursorOutlined: 'mouse-pointer-2',
  cut: 'scissors',
  day: 'sun',
  delete: 'trash-2',
  dice: 'dice-5',
  discount: 'badge-percent',
  district: 'landmark',
  dragDrop: 'grip-vertical',
  edit: 'pencil',
  education: 'graduation-cap',
  erase: 'eraser',
  exit: 'log-out',
  eyeClosed: 'eye-off',
  eyeOpen: 'eye',
  faders: 'sliders-vertical',
  fileImport: 'file-input',
  folderAdd: 'folder-plus',
  folderClosed: 'folder',
  freeze: 'snowflake',
  grid: 'grid-3x3',
  heartInactive: 'heart',
  idea: 'lightbulb',
  instrumentMic: 'mic-vocal',
  latency: 'timer',
  lightBulb: 'lightbulb',
  like: 'thumbs-up',
  location: 'map-pin',
  lockClosed: 'lock',
  menuDots: 'ellipsis-vertical',
  menuGrid: 'layout-grid',
  menuHamburger: 'menu',
  micMute: 'mic-off',
  midi: 'midi-port',
  mute: 'volume-x',
  name: 'text-cursor-input',
  network: 'wifi',
  newWindow: 'external-link',
  night: 'moon',
  notification: 'bell',
  ok: 'check',
  on: 'power',
  paste: 'clipboard-paste',
  people: 'users',
  phone: 'smartphone',
  picture: 'image',
  point: 'pointer',
  powerOn: 'power',
  powerUp: 'zap',
  projects: 'library',
  randomize: 'shuffle',
  redo: 'redo-2',
  refresh: 'refresh-cw',
  resizeBig: 'maximize-2',
  resizeSmall: 'minimize-2',
  rockOn: 'hand-metal',
  share: 'share-2',
  shout: 'megaphone',
  snapToGrid: 'magnet',
  speakers: 'speaker',
  spinner: 'loader-circle',
  split: 'square-split-horizontal',
  tools: 'wrench',
  undo: 'undo-2',
  userAdd: 'user-plus',
  userRemove: 'user-minus',
  videoCall: 'video',
  videoCallMute: 'video-off',
  voice: 'speech',
  volumeDown: 'volume-1',
  volumeUp: 'volume-2',
  warningSign: 'triangle-alert',
  whiteboard: 'presentation',
}

/**
 * Path data for one icon. The sprite test writes `lines` as one path and `solid` as a second after
 * it, so filled shapes lie on top of lines they cross. At least one must be given: an empty symbol
 * doesn't match TamaroIcon's pattern, and the icon would stay blank. Leave room for the line
 * around a solid: the square of 'stop' runs from 6 to 18 but shows from 5 to 19, and the bars of
 * 'pause', 2 wide here, show 4 wide. A stroke of almost no length, such as "h.01", makes a round
 * dot 2 wide. The text goes into an attribute as it stands, so it must hold no double quotes.
 */
interface Drawing {
  /** Drawn 2 wide with round ends. */
  lines?: string
  /** Filled as well. The line around it rounds its corners and makes it 1 larger on every side. */
  solid?: string
}

/** Our own, in Lucide's style, on its grid of 24. */
export const ownDrawings: Partial<Record<TamaroIconName, Drawing>> = {
  backToStart: { lines: 'M5 5v14', solid: 'M19 5v14L9.5 12z' },
  capture: {
    lines: 'M3 7V5a2 2 0 0 1 2-2h2M17 3h2a2 2 0 0 1 2 2v2M21 17v2a2 2 0 0 1-2 2h-2M7 21H5a2 2 0 0 1-2-2v-2',
    solid: 'M12 9a3 3 0 1 0 0 6 3 3 0 0 0 0-6z',
  },
  cursorFilled: {
    solid:
      'M13.97 15.76a3 3 0 0 1 1.8-1.8l5.71-2.08a1 1 0 0 0-.1-1.8l-17-7a1 1 0 0 0-1.3 1.3l7 17a1 1 0 0 0 1.86-.04z',
  },
  cycle: {
    lines: 'M12 4H7a5 5 0 0 0-5 5v6a5 5 0 0 0 5 5h10a5 5 0 0 0 5-5V9a5 5 0 0 0-5-5M10 1l3 3-3 3',
    solid: 'M7.5 10.8h9v3.4h-9z',
  },
  cycleOne: {
    lines:
      'M12 4H7a5 5 0 0 0-5 5v6a5 5 0 0 0 5 5h10a5 5 0 0 0 5-5V9a5 5 0 0 0-5-5M10 1l3 3-3 3M10.7 10.5l1.8-1v6.5',
  },
  dragLeft: { lines: 'M20 4v16M15 12H4m5-5-5 5 5 5' },
  dragRight: { lines: 'M4 4v16M9 12h11m-5-5 5 5-5 5' },
  effects: {
    lines:
      'M7 2.5h10a2 2 0 0 1 2 2v15a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2v-15a2 2 0 0 1 2-2zM1.5 9H5M19 9h3.5M12 12.5a2.5 2.5 0 1 0 0 5 2.5 2.5 0 0 0 0-5z',
    solid: 'M9 7h.01M15 7h.01',
  },
  eightOhEight: {
    lines:
      'M4.5 12a2.5 2.5 0 1 1 0-5 2.5 2.5 0 0 1 0 5zm0 0a2.5 2.5 0 1 0 0 5 2.5 2.5 0 0 0 0-5zM19.5 12a2.5 2.5 0 1 1 0-5 2.5 2.5 0 0 1 0 5zm0 0a2.5 2.5 0 1 0 0 5 2.5 2.5 0 0 0 0-5zM12 7a2 2 0 0 1 2 2v6a2 2 0 0 1-4 0V9a2 2 0 0 1 2-2z',
  },
  effect: {
    lines:
      'M7 2.5h10a2 2 0 0 1 2 2v15a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2v-15a2 2 0 0 1 2-2zM1.5 9H5M19 9h3.5M12 6a2.5 2.5 0 1 0 0 5 2.5 2.5 0 0 0 0-5zM10 17h4',
  },
  equalizer: { lines: 'M3 20h4M3 15h4M3 10h4M10 20h4M10 15h4M10 10h4M10 5h4M17 20h4M17 15h4' },
  fadeIn: { lines: 'M3 19C9 19 10 5 15 5h4a2 2 0 0 1 2 2v10a2 2 0 0 1-2 2z' },
  fadeOut: { lines: 'M21 19C15 19 14 5 9 5H5a2 2 0 0 0-2 2v10a2 2 0 0 0 2 2z' },
  forward: { solid: 'M4 6.5v11l7-5.5zM13.5 6.5v11l7-5.5z' },
  fx: { lines: 'M10 5H9a3 3 0 0 0-3 3v11M3 11h6M13 11l8 8M21 11l-8 8' },
  heart: {
    solid:
      'M2 9.5a5.5 5.5 0 0 1 9.591-3.676.56.56 0 0 0 .818 0A5.49 5.49 0 0 1 22 9.5c0 2.29-1.5 4-3 5.5l-5.492 5.313a2 2 0 0 1-3 .019L5 15c-1.5-1.5-3-3.2-3-5.5',
  },
  instrument808: {
    lines:
      'M4 4h16a2 2 0 0 1 2 2v12a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V6a2 2 0 0 1 2-2zM6.5 8.5h.01M10.5 8.5h.01M14.5 8.5H18M6 13v3M10 13v3M14 13v3M18 13v3',
  },
  instrumentAmp: {
    lines:
      'M4 5.5h16a2 2 0 0 1 2 2V19a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V7.5a2 2 0 0 1 2-2zM8.5 5.5v-1a1.5 1.5 0 0 1 1.5-1.5h4a1.5 1.5 0 0 1 1.5 1.5v1M6.5 9.5h.01M10 9.5h.01M13.5 9.5h.01',
    solid: 'M8 14.5a1.5 1.5 0 1 0 0 3 1.5 1.5 0 0 0 0-3zM16 14.5a1.5 1.5 0 1 0 0 3 1.5 1.5 0 0 0 0-3z',
  },
  instrumentBass: {
    lines:
      'M9.2 12.6C7.5 11 5.5 12 5.8 13.8 6 15.2 3 15 2.6 17.8a3.7 3.7 0 0 0 3.6 3.6c2.8-.4 2.6-3.4 4-3.2 1.8.3 2.8-1.7 1.2-3.4M9 15l11-11M17 4l3 3M19 2l3 3',
  },
  instrumentBrass: {
    lines:
      'M2 10h13c3 0 5-1.5 7-4.5v9c-2-3-4-4.5-7-4.5M5.5 10v3a4 4 0 0 0 4 4H13a4 4 0 0 0 4-4v-2.5M7 6v4M11.2 6v4M15.4 6v4',
  },
  instrumentChimes: { lines: 'M3 3.5h18M5 3.5v17M9.7 3.5v14M14.3 3.5v11M19 3.5v8' },
  instrumentCowbell: {
    lines: 'M9 6V4a1 1 0 0 1 1-1h4a1 1 0 0 1 1 1v2M8 6h8l4 13a2 2 0 0 1-2 2H6a2 2 0 0 1-2-2zM5 16.5h14',
  },
  instrumentCymbal: {
    lines: 'M2.3 10.6c-.5-1.9 3.5-4.5 9-6s10.2-1.2 10.7.7-3.5 4.5-9 6-10.2 1.2-10.7-.7zM12 12v9.5M8 21.5h8',
  },
  instrumentDrums: {
    lines:
      'M3 12a9 3.5 0 1 0 18 0 9 3.5 0 1 0-18 0M3 12v5.5c0 2 4 3.5 9 3.5s9-1.5 9-3.5V12M3.5 2.5l6 5M20.5 2.5l-6 5',
  },
  instrumentGuitar: {
    lines: 'M8.68 11.05A5 5 0 1 0 12.95 15.32 3.6 3.6 0 1 0 8.68 11.05zM14.7 9.3 20 4M18.5 2.5l3 3',
    solid: 'M9.7 14.3h.01',
  },
  instrumentHihat: {
    lines: 'M12 2.5V8M12 15v6.5M8 21.5h8',
    solid: 'M3 9.2c4 0 6-1.5 9-1.5s5 1.5 9 1.5zM3 13.5c4 0 6 1.5 9 1.5s5-1.5 9-1.5z',
  },
  instrumentPatterns: {
    lines: 'M4.5 5h.01M9.5 5h.01M19.5 5h.01M4.5 12h.01M14.5 12h.01M19.5 12h.01M9.5 19h.01M14.5 19h.01',
    solid: 'M13.5 4h2v2h-2zM8.5 11h2v2h-2zM3.5 18h2v2h-2zM18.5 18h2v2h-2z',
  },
  instrumentPiano: {
    lines: 'M5 4h14a2 2 0 0 1 2 2v12a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V6a2 2 0 0 1 2-2zM9 14v6M15 14v6',
    solid: 'M8.5 4h1v8h-1zM14.5 4h1v8h-1z',
  },
  instrumentStrings: {
    lines:
      'M8 2v8M8 9C5.8 9 4.5 10 4.5 11.5c0 1 .8 1.5.8 2.5S3 15.5 3 18c0 2.6 2.2 4 5 4s5-1.4 5-4-2.3-3-2.3-4 .8-1.5.8-2.5C11.5 10 10.2 9 8 9zM6.5 18h3M19 2v20M16.5 19H19',
  },
  instrumentSynth: {
    lines:
      'M4 4h16a2 2 0 0 1 2 2v12a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V6a2 2 0 0 1 2-2zM2 12h20M7 12v8M12 12v8M17 12v8M6.5 8h.01M10.5 8h.01M14.5 8H18',
  },
  instrumentTom: {
    lines:
      'M3 8a9 3.5 0 1 0 18 0 9 3.5 0 1 0-18 0M3 8v7c0 2 4 3.5 9 3.5s9-1.5 9-3.5V8M8 11.2v6.5M16 11.2v6.5',
  },
  knob: { lines: 'M5.3 18.7a9.5 9.5 0 1 1 13.4 0M12 7.5a4.5 4.5 0 1 0 0 9 4.5 4.5 0 0 0 0-9M12 12l2.5-2.5' },
  lockRotation: {
    lines:
      'M10 14h5a1 1 0 0 1 1 1v3a1 1 0 0 1-1 1h-5a1 1 0 0 1-1-1v-3a1 1 0 0 1 1-1zM10.5 14v-2a2 2 0 0 1 4 0v2M3 3v5h5M3.5 8A9.5 9.5 0 1 1 3 14.5',
  },
  metronome: { lines: 'M15.7 6 15 3H9L5 21h14l-1.7-7.5M12 16l7.5-10.5M6.1 16H12' },
  midiSettings: {
    lines:
      'M21.5 9A10 10 0 1 0 11 22M15 2.5V5a1 1 0 0 1-1 1h-4a1 1 0 0 1-1-1V2.5M6 12h.01M8 16h.01M14 16h8M14 21h8M19 14.5v3M16 19.5v3',
  },
  monitoringOff: {
    lines:
      'M21 14.5V12A9 9 0 0 0 7 4.5M3.6 8.5A9 9 0 0 0 3 12v7a2 2 0 0 0 2 2h1a2 2 0 0 0 2-2v-3a2 2 0 0 0-2-2H3M16 16v3a2 2 0 0 0 2 2h1c.7 0 1.3-.3 1.6-.8M2 2l20 20',
  },
  music: {
    lines: 'M8.5 18V5l12-2v13',
    solid: 'M6 16a2 2 0 1 0 0 4.5 2 2 0 0 0 0-4.5zM18 14a2 2 0 1 0 0 4.5 2 2 0 0 0 0-4.5z',
  },
  oneshot: { lines: 'M4 3v18M8 7v10M12 9v6M16 10.5v3M20 12h.01' },
  pause: { solid: 'M7 5h2v14H7zM15 5h2v14h-2z' },
  play: { solid: 'M7 4.5v15l12.5-7.5z' },
  quantize: { lines: 'M4 3v18M12 3v18M20 3v18', solid: 'M5 6h3v2H5zM13 11h3v2h-3zM5 16h3v2H5z' },
  record: { solid: 'M12 5a7 7 0 1 0 0 14 7 7 0 0 0 0-14z' },
  recordMode: { lines: 'M17 11l2.5 2.5L22 11', solid: 'M8.5 7a5 5 0 1 0 0 10 5 5 0 0 0 0-10z' },
  rewind: { solid: 'M20 6.5v11l-7-5.5zM10.5 6.5v11l-7-5.5z' },
  scale: { lines: 'M3.5 4.5v15M8 4v15M1 10l9.5-2M1 16l9.5-2M15 3v17.5c3.5-1.5 6-4 6-6.5 0-3-4-3.5-6-.5' },
  school: { lines: 'M3 21V12.5L12 7l9 5.5V21zM12 7V2h4.5M10 21v-5h4v5' },
  smartBass: {
    lines: 'M2.5 20.5C9 17.5 13 14 13 9.5a5 5 0 0 0-10 0M14 19h.01M18 16h.01',
    solid: 'M6 8a1.5 1.5 0 1 0 0 3 1.5 1.5 0 0 0 0-3zM19.5 2l.8 2.2 2.2.8-2.2.8-.8 2.2-.8-2.2-2.2-.8 2.2-.8z',
  },
  smartDrums: {
    lines: 'M2.5 12a7.5 3 0 1 0 15 0 7.5 3 0 1 0-15 0M2.5 12v6c0 1.7 3.4 3 7.5 3s7.5-1.3 7.5-3v-6',
    solid: 'M19.5 2l.8 2.2 2.2.8-2.2.8-.8 2.2-.8-2.2-2.2-.8 2.2-.8z',
  },
  smartMelody: {
    lines: 'M8 18.5V8l6-1M17.5 16.5V12',
    solid:
      'M5.7 16.5a2 2 0 1 0 0 4 2 2 0 0 0 0-4zM15.2 14.5a2 2 0 1 0 0 4 2 2 0 0 0 0-4zM19.5 2l.8 2.2 2.2.8-2.2.8-.8 2.2-.8-2.2-2.2-.8 2.2-.8z',
  },
  smartPiano: {
    lines: 'M14 5H5a2 2 0 0 0-2 2v12a2 2 0 0 0 2 2h13a2 2 0 0 0 2-2v-7.5M8.7 15v6M14.3 15v6',
    solid: 'M8.2 5h1v8h-1zM13.8 9h1v4h-1zM19.5 2l.8 2.2 2.2.8-2.2.8-.8 2.2-.8-2.2-2.2-.8 2.2-.8z',
  },
  smartScale: {
    lines: 'M7 6v15M13 5v15M3 11.5l14-2.5M3 17.5l14-2.5',
    solid: 'M20 2l.8 2.2 2.2.8-2.2.8-.8 2.2-.8-2.2-2.2-.8 2.2-.8z',
  },
  stop: { solid: 'M6 6h12v12H6z' },
  tuner: { lines: 'M8 2.5V9a4 4 0 0 0 8 0V2.5M12 13v9M3.5 4v5M20.5 4v5' },
  vocalCleanup: {
    lines: 'M8 10a3 3 0 0 0 6 0V5a3 3 0 0 0-6 0zM18 11a7 7 0 0 1-14-1M11 17v5',
    solid: 'M20 1.5l.8 2.2 2.2.8-2.2.8-.8 2.2-.8-2.2-2.2-.8 2.2-.8z',
  },
}
