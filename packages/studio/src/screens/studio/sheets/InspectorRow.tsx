import type { Track } from '@quavella/qproject/tracks/Track'
import { t } from '../../../i18n/strings.ts'
import type { ClipboardRegion } from '../../../song/workspace/CompositionAreaState.ts'
import { IconOverLabel } from '../../../ui/lists/IconOverLabel.tsx'
import type { SnackBarService } from '../../../ui/snack_bar/SnackBarService.tsx'
import type { TamaroIconName } from '../../../ui/themes/TamaroIconName.ts'
import type { ColorToken } from '../../../ui/themes/tamaroTokens.ts'
import { canPaste } from '../../studio_session/CopyPasteService.ts'
import { ScrollingBottomNavigationBar } from '../navigation/ScrollingBottomNavigationBar.tsx'

export interface InspectorItem {
  readonly icon: TamaroIconName
  readonly label: string
  readonly testId: string
  readonly onPress: () => unknown
  /** Why it can't be done now: a press says so. */
  readonly refusal?: string | undefined
  readonly dot?: boolean
  readonly dotToken?: ColorToken
  readonly minimumDuration?: number
  /** For what is switched on and off under one name. */
  readonly 'aria-pressed'?: boolean
}

export const inspectorItem = (
  icon: InspectorItem['icon'],
  label: string,
  testId: string,
  onPress: () => unknown,
  more: Partial<InspectorItem> = {},
): InspectorItem => ({ icon, label, testId, onPress, ...more })

interface Props {
  items: readonly InspectorItem[]
  onClose: () => void
  snackBarService: Pick<SnackBarService, 'showSnackBar' | 'hideCurrentSnackBar'>
}

/** What one can do to something that is selected. */
export const InspectorRow = ({ items, onClose, snackBarService }: Props) => (
  <ScrollingBottomNavigationBar onPressItem={snackBarService.hideCurrentSnackBar} onClose={onClose}>
    {items.map(({ testId, refusal, onPress, ...item }) => (
      <IconOverLabel
        key={testId}
        {...item}
        data-testid={testId}
        unavailable={refusal !== undefined}
        onPress={() => (refusal === undefined ? onPress() : snackBarService.showSnackBar(refusal))}
      />
    ))}
  </ScrollingBottomNavigationBar>
)

export const pasteItem = (
  entry: ClipboardRegion | undefined,
  track: Track | undefined,
  onPress: () => unknown,
): InspectorItem => ({
  icon: 'paste',
  label: t.studio.paste,
  testId: 'paste-button',
  onPress,
  refusal: canPaste(entry, track)
    ? undefined
    : entry && track
      ? t.studio.cantPasteWrongType
      : t.studio.nothingToPaste,
})
