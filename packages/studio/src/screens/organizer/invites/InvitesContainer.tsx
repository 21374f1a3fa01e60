import { t } from '../../../i18n/strings.ts'
import type { Named } from '../../../services/Services.ts'
import type { Invite } from '../../../song/collaboration/InviteService.ts'
import { Avatar } from '../../../ui/avatar/Avatar.tsx'
import { Button } from '../../../ui/controls/Button.tsx'
import { EmptyState } from '../../../ui/lists/EmptyState.tsx'
import { useLoaded } from '../../../ui/loading/useLoaded.ts'
import { LoadFrame } from '../../../ui/pages/LoadFrame.tsx'
import { SafeAppBar } from '../../../ui/pages/SafeAppBar.tsx'
import { type AnswerNeeds, answerInvite } from './answerInvite.ts'
import styles from './Invites.module.css'

type Props = AnswerNeeds & Named<'ErrorReportingService' | 'QuavellaWebService'>

/** All open invites; a notification of one leads here. */
export function InvitesContainer(services: Props) {
  const { errorReportingService, inviteService, quavellaWebService, snackBarService } = services
  const invites = useLoaded(() => inviteService.getInvites())

  async function answer(isAccepted: boolean, invite: Invite) {
    if (await answerInvite(services, invite, isAccepted)) {
      const { inviteAccepted, inviteDeclined } = t.collaborator
      void snackBarService.showSnackBar(isAccepted ? inviteAccepted : inviteDeclined)
      quavellaWebService.reloadUnlessInStudio()
    }
    await invites.reload()
  }

  return (
    <main className={styles.page}>
      <SafeAppBar title={t.collaborator.invites} />
      <LoadFrame loaded={invites} errorReporting={errorReportingService}>
        {(found) =>
          found.length === 0 ? (
            <div className={styles.none}>
              <EmptyState title={t.common.nothingFound} />
            </div>
          ) : (
            <div className={styles.cards}>
              {found.map((invite) => (
                <InviteCard
                  key={invite.id}
                  invite={invite}
                  onAccept={() => answer(true, invite)}
                  onDecline={() => answer(false, invite)}
                />
              ))}
            </div>
          )
        }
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
      <h2 className={styles.title} dir="auto">
        {project.title}
      </h2>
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
