/*
 * Maps each instrument to the name, type, sound and undo text that its new track starts with. The
 * track creation service reads the entries, and the type of the instruments is derived from the
 * keys.
 */
import { TrackType } from '@quavella/qproject/TrackType'
import { t } from '../../i18n/strings.ts'

interface InstrumentKind {
  /** Further tracks of the kind are numbered. */
  readonly baseName: string
  readonly type: TrackType
  readonly presetId: string
  /**
   * A function, so the text is looked up when it is needed and not when the module loads.
   */
  readonly undoName: () => string
}

const keys = TrackType.keyboard

/** The instruments that one can add, with the sound that each begins with: `seeding/src/presets/` has its name. */
export const instruments = {
  drums: {
    baseName: 'Drums ',
    type: TrackType.drums,
    presetId: 'aYKy3oIwTYS30TdMd0cwWQ',
    undoName: () => t.studio.addDrums,
  },
  bass: {
    baseName: 'Bass ',
    type: keys,
    presetId: 'NIyZok7xR9yA6p0lfWH3og',
    undoName: () => t.studio.addBass,
  },
  synth: {
    baseName: 'Synth ',
    type: keys,
    presetId: '7J1ek9dYQ9CseTPzMfad4g',
    undoName: () => t.studio.addSynth,
  },
  guitar: { baseName: 'Guitar ', type: keys, presetId: 'keyboard79', undoName: () => t.studio.addGuitar },
  orchestral: {
    baseName: 'Orchestral ',
    type: keys,
    presetId: 'keyboard4',
    undoName: () => t.studio.addOrchestral,
  },
  keys: { baseName: 'Keys ', type: keys, presetId: 'keyboard3', undoName: () => t.studio.addKeys },
} satisfies Record<string, InstrumentKind>

/**
 * `satisfies` checks the entries but keeps their literal keys, so a new entry extends this union
 * by itself.
 */
export type Instrument = keyof typeof instruments

/**
 * Stands outside the table, so `Instrument` doesn't include it: a voice goes through `openVoice`,
 * which asks for the microphone first.
 */
export const vocals: InstrumentKind = {
  baseName: 'Vocals ',
  type: TrackType.vocals,
  presetId: '-CgQdX0iQOykPY-kKoVwCQ',
  undoName: () => t.studio.addVocals,
}
