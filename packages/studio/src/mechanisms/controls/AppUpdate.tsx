import { t } from '../../i18n/strings.ts'
import { Button } from './Button.tsx'
import { StatusPage } from './StatusPage.tsx'

/** Outside a store the newest version is a reload away. */
async function reload() {
  const registration = await navigator.serviceWorker.getRegistration()
  await registration?.update()
  location.reload()
}

/** Takes the place of an app that is too old for the service. */
export const AppUpdate = ({ storeUrl }: { storeUrl: string | undefined }) => (
  <StatusPage title={t.app.updateRequired} message={t.app.updateMessage({ storeName: 'Google Play Store' })}>
    <Button primary onPress={() => (storeUrl ? window.open(storeUrl, '_blank', 'noopener') : reload())}>
      {t.app.updateButton}
    </Button>
  </StatusPage>
)
