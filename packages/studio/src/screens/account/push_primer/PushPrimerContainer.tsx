/*
 * Offers notifications and then goes on into the app, whatever the answer. PushPrimer only draws
 * the offer, and PushPrimerContainer supplies its two actions. Accepting leads to the browser's
 * own question, then to enable if that is granted and to a delay if not. Declining goes straight
 * to the delay and leaves the browser's question unasked.
 */
import type { PushNotificationService } from '../../../app/push/PushNotificationService.ts'
import type { TrackingService } from '../../../app/tracking/TrackingService.ts'
import { t } from '../../../i18n/strings.ts'
import { AsyncTextButton } from '../../../ui/controls/AsyncTextButton.tsx'
import { Button } from '../../../ui/controls/Button.tsx'
import { StatusPage } from '../../../ui/pages/StatusPage.tsx'

interface PushPrimerProps {
  onTurnOn: () => Promise<unknown>
  onNotNow: () => Promise<unknown>
}

/** Says what notifications are good for before the browser asks for them: it asks only once. */
export const PushPrimer = ({ onTurnOn, onNotNow }: PushPrimerProps) => (
  <StatusPage picture="push-primer" title={t.app.pushTitle} message={t.app.pushBody}>
    <Button primary data-testid="turnOn" onPress={onTurnOn}>
      {t.app.turnOnNotifications}
    </Button>
    <AsyncTextButton data-testid="notNow" onPress={onNotNow}>
      {t.app.notNow}
    </AsyncTextButton>
  </StatusPage>
)

interface Props {
  navigationService: { goInitialLoggedInRoute(): Promise<unknown> }
  pushNotificationService: Pick<
    PushNotificationService,
    'requestPermission' | 'enable' | 'markPushPrimerDelayed'
  >
  trackingService: Pick<TrackingService, 'logEvent'>
}

/**
 * The keys are the browser's three permission states; 'default' means that its question was left
 * without a choice.
 */
const answers = { granted: 'os_accepted', denied: 'os_cancelled', default: 'os_undecided' }

export function PushPrimerContainer({ navigationService, pushNotificationService, trackingService }: Props) {
  const track = (action: string) => trackingService.logEvent('Notification Dialog', { action })

  async function turnOn() {
    track('accepted')
    // Nothing is awaited before this, because browsers may ignore the request unless it follows
    // closely on a press.
    const answer = await pushNotificationService.requestPermission()
    track(answers[answer])
    if (answer === 'granted') await pushNotificationService.enable()
    // Otherwise this page would be the next one again.
    else await pushNotificationService.markPushPrimerDelayed()
    // Comes last, after the answer has been dealt with. If a step above throws, this is not
    // reached and the page stays.
    await navigationService.goInitialLoggedInRoute()
  }

  async function decline() {
    track('cancelled')
    // Awaited before going on, or the way in could lead back to this page.
    await pushNotificationService.markPushPrimerDelayed()
    await navigationService.goInitialLoggedInRoute()
  }

  return <PushPrimer onTurnOn={turnOn} onNotNow={decline} />
}
