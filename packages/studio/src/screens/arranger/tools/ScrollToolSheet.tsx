/*
 * Frames a scrolling tool with a button to cancel, one to confirm and a switch for the grid. It
 * keeps no state of its own: presses go to `SheetTools`, and the switch shows what the store
 * holds, so a change travels through `setSnapToGrid` before it shows here.
 */
import { t } from '../../../i18n/strings.ts'
import { StudioState } from '../../../song/workspace/StudioState.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Switch } from '../../../ui/controls/Switch.tsx'
import { Tool } from '../../../ui/controls/Tool.tsx'
import { useSubState } from '../../../ui/store/useSubState.ts'
import { TamaroIcon } from '../../../ui/themes/TamaroIcon.tsx'
import type { SheetTools } from './SheetTools.ts'
import styles from './ToolSheets.module.css'

/** What all tools that work by scrolling the timeline show at the foot of the studio. */
export function ScrollToolSheet({ title, tools }: { title: string; tools: SheetTools }) {
  // `Playhead` reads the same field when it rounds its beat, so the switch and the tools agree.
  const snapsToGrid = useSubState(StudioState, ({ sheetSnapToGrid }) => sheetSnapToGrid)
  return (
    <Tool
      leftButton={
        <Button size="small" data-testid="snapping-tool-cancel" onPress={() => tools.cancel()}>
          {t.studio.cancel}
        </Button>
      }
      title={<span className={styles.title}>{title}</span>}
      rightButton={
        <Button size="small" primary data-testid="snapping-tool-confirm" onPress={() => tools.confirm()}>
          {t.studio.confirm}
        </Button>
      }
    >
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the switch is one */}
      <label className={styles.grid}>
        <TamaroIcon icon="snapToGrid" width={16} />
        <span className={styles.gridLabel}>{t.studio.snapToGrid}</span>
        <Switch value={snapsToGrid} onChange={(snaps) => void tools.setSnapToGrid(snaps)} />
      </label>
    </Tool>
  )
}
