import { t } from '../../i18n/strings.ts'
import { Button } from '../controls/Button.tsx'
import { StatusPage } from './StatusPage.tsx'

/** Takes the place of an app that is too old for the service. The newest one comes with the next start page. */
export const AppUpdate = () => (
  <StatusPage title={t.app.updateRequired} message={t.app.updateInBrowser}>
    <Button primary onPress={() => location.replace(import.meta.env.BASE_URL)}>
      {t.app.updateButton}
    </Button>
  </StatusPage>
)
