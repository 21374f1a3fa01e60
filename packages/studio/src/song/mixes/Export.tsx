/*
 * Shows a sheet with a row for each mix format and hands the pressed one to onExport; closing and
 * exporting are left to the owner.
 */
import type { MixFormat } from '@quavella/qv_api_client/contract/journal'
import { t } from '../../i18n/strings.ts'
import { SheetWithHeader } from '../../ui/controls/SheetWithHeader.tsx'
import { IconTile } from '../../ui/lists/IconTile.tsx'
import { ListRow } from '../../ui/lists/ListRow.tsx'
import styles from './Export.module.css'

interface Props {
  onClose: () => void
  onExport: (format: MixFormat) => void
}

/**
 * Also serves as the list of formats: the type demands an entry for each, and their order is that
 * of the rows. Being functions, they read the strings only when the sheet is drawn.
 */
const subtitles: Readonly<Record<MixFormat, () => string>> = {
  wav: () => t.organizer.exportWavSubtitle,
  ogg: () => t.organizer.exportOggSubtitle,
  mp3: () => t.organizer.exportMp3Subtitle,
}

/** Asks for the kind of file. */
export const Export = ({ onClose, onExport }: Props) => (
  <SheetWithHeader title={t.organizer.export} onClose={onClose}>
    <div className={styles.formats}>
      {Object.entries(subtitles).map(([format, subtitle]) => (
        <ListRow
          key={format}
          start={<IconTile icon="download" />}
          title={format.toUpperCase()}
          subtitle={subtitle()}
          onPress={() => onExport(format as MixFormat)}
        />
      ))}
    </div>
  </SheetWithHeader>
)
