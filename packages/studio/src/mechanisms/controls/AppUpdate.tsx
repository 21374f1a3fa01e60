import { t } from '../../i18n/strings.ts'
import { Button } from './Button.tsx'
import { StatusPage } from './StatusPage.tsx'

/** Takes the place of an app that is too old for the service. Outside a store the newest version is a reload away. */
export const AppUpdate = ({ storeUrl }: { storeUrl: string | undefined }) => (
  <StatusPage title={t.app.updateRequired} message={t.app.updateMessage({ storeName: 'Google Play Store' })}>
    <Button
      primary
      onPress={() => (storeUrl ? window.open(storeUrl, '_blank', 'noopener') : location.reload())}
    >
      {t.app.updateButton}
    </Button>
  </StatusPage>
)
