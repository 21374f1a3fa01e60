import { t } from '../../../i18n/strings.ts'
import type { Named } from '../../../services/Services.ts'
import type { Invite } from '../../../song/collaboration/InviteService.ts'
import { Avatar } from '../../../ui/avatar/Avatar.tsx'
import { Button } from '../../../ui/controls/Button.tsx'
import { EmptyState } from '../../../ui/lists/EmptyState.tsx'
import { useLoaded } from '../../../ui/loading/useLoaded.ts'
import { LoadFrame } from '../../../ui/pages/LoadFrame.tsx'
import { SafeAppBar } from '../../../ui/pages/SafeAppBar.tsx'
import styles from './Invites.module.css'

type Props = Named<
  'ErrorReportingService' | 'InviteService' | 'QuavellaWebService' | 'SnackBarService' | 'TrackingService'
>

/** All open invites; a notification of one leads here. */
export function InvitesContainer(services: Props) {
  const { errorReportingService, inviteService, quavellaWebService, snackBarService, trackingService } =
    services
  const invites = useLoaded(() => inviteService.getInvites())

  async function answer(isAccepted: boolean, { id }: Invite) {
    try {
      await (isAccepted ? inviteService.acceptInvite(id) : inviteService.declineInvite(id))
      trackingService.logEvent('Invite', { action: isAccepted ? 'Accepted' : 'Rejected' })
      void snackBarService.showSnackBar(
        isAccepted ? t.collaborator.inviteAccepted : t.collaborator.inviteDeclined,
      )
      quavellaWebService.reloadUnlessInStudio()
    } catch (error) {
      snackBarService.showSnackBarAndReportError(
        isAccepted ? t.collaborator.failedToAcceptInvite : t.collaborator.failedToDeclineInvite,
        error,
      )
    }
    await invites.reload()
  }

  return (
    <main className={styles.page}>
      <SafeAppBar title={t.collaborator.invites} />
      <LoadFrame loaded={invites} errorReporting={errorReportingService}>
        {(found) => (
          <div className={styles.cards}>
            {found.length === 0 && <EmptyState title={t.collaborator.invites} />}
            {found.map((invite) => (
              <InviteCard
                key={invite.id}
                invite={invite}
                onAccept={() => answer(true, invite)}
                onDecline={() => answer(false, invite)}
              />
            ))}
          </div>
        )}
      </LoadFrame>
    </main>
  )
}

interface CardProps {
  invite: Invite
  onAccept: () => Promise<void>
  onDecline: () => Promise<void>
}

const InviteCard = ({ invite: { inviter, project }, onAccept, onDecline }: CardProps) => (
  <section className={styles.card} aria-label={project.title}>
    <Avatar name={inviter.fullName} picture={inviter.profileIcon} colorIndex={inviter.id} size={44} />
    <div className={styles.texts}>
      <h2 className={styles.title}>{project.title}</h2>
      <p className={styles.inviter}>{t.collaborator.invitedBy(inviter)}</p>
    </div>
    <div className={styles.answers}>
      <Button onPress={onDecline}>{t.collaborator.decline}</Button>
      <Button primary onPress={onAccept}>
        {t.collaborator.accept}
      </Button>
    </div>
  </section>
)
