/*
 * Lists the given ways to begin under a header, one row each and in the order they come in. It
 * keeps no state and reports presses and closing to its owner.
 */
import { SheetHeader } from '../../ui/controls/SheetWithHeader.tsx'
import { ListRow } from '../../ui/lists/ListRow.tsx'
import { TamaroIcon } from '../../ui/themes/TamaroIcon.tsx'
import type { TamaroIconName } from '../../ui/themes/TamaroIconName.ts'
import styles from './EditorOptionsSheet.module.css'

/** How one can begin with an instrument. */
export type EditorOptionType = 'beatMaker' | 'melodyMaker' | 'jam' | 'loops'

/**
 * Typed over all options, so a new one doesn't compile until it has a title and an icon.
 */
const appearances: Readonly<Record<EditorOptionType, { title: string; icon: TamaroIconName }>> = {
  beatMaker: { title: 'Beat maker', icon: 'instrumentPatterns' },
  melodyMaker: { title: 'Melody maker', icon: 'instrumentPatterns' },
  jam: { title: 'Jam', icon: 'instrumentDrums' },
  loops: { title: 'Loops', icon: 'music' },
}

interface Props {
  title: string
  /**
   * Each option is also the React key of its row, so none may come twice.
   */
  options: readonly EditorOptionType[]
  /**
   * The sheet doesn't call `onClose` after a choice: whether it goes then is up to this callback.
   */
  onChoose: (option: EditorOptionType) => void
  onClose: () => void
}

export const EditorOptionsSheet = ({ title, options, onChoose, onClose }: Props) => (
  <div className={styles.sheet}>
    <SheetHeader title={title} onClose={onClose} />
    {options.map((option) => (
      <ListRow
        key={option}
        start={<TamaroIcon icon={appearances[option].icon} width={16} />}
        title={appearances[option].title}
        onPress={() => onChoose(option)}
      />
    ))}
  </div>
)
