import type { PresetsState } from '@quavella/acp/presets/PresetsState'
import type { Preset } from '@quavella/qproject/presets/Preset'

/** The sounds that a singer finds at once, in this order. */
const curatedIds = [
  '-CgQdX0iQOykPY-kKoVwCQ',
  'IH6Re65IT8SkaFzyt01Q5A',
  'h9K2WnbWTaeWP41DXtcCNQ',
  'qvvFRmQ_TjGnlZBcgB17xg',
  'vocals2',
  'NphKmPpuSmKrnaA7zKiqUw',
  'F2Sv8NrcRz24qrdAIg37oA',
  '95dh1A9fRy_mmHtOTSwZpA',
  '_KWCL0QGRsaFA2MvO_QuGQ',
  'oTO49oD9R8_P-gR8vlxdIA',
]

/** Those that the catalogue has by now. */
export const resolvedVocalCuratedPresets = (presets: PresetsState): readonly Preset[] =>
  curatedIds.flatMap((id) => presets.getPresetById(id) ?? [])
