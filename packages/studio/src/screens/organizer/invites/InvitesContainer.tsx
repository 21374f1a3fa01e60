/*
 * Loads the open invites and shows each as a card that can be answered in place. A press runs from
 * the card through its onAnswer to answer, which leaves the request and the message about a
 * failure to answerInvite. The boolean that comes back decides what follows: after a success the
 * card swaps its buttons for the outcome, after a failure the list is loaded again. An answered
 * card therefore stays until the next load.
 */
import { useState } from 'react'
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
  // Runs again on reload, which is how an invite that is no longer open leaves the list.
  const invites = useLoaded(() => inviteService.getInvites())

  // Answers what answerInvite did, since the card must know whether to show an outcome.
  async function answer(invite: Invite, isAccepted: boolean): Promise<boolean> {
    const isDone = await answerInvite(services, invite, isAccepted)
    if (isDone) {
      void snackBarService.showSnackBar(outcomeOf(isAccepted))
      // Reached only after a success. The list here is left unloaded on purpose: a reload would
      // take the answered card away and move the others up.
      quavellaWebService.reloadUnlessInStudio()
    } else await invites.reload()
    // After a failure this waits for the reload, so the card hears of it when the list is already
    // up to date.
    return isDone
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
                  onAnswer={(isAccepted) => answer(invite, isAccepted)}
                />
              ))}
            </div>
          )
        }
      </LoadFrame>
    </main>
  )
}

/**
 * Used for both the snack bar and the answered card, so the two say the same.
 */
const outcomeOf = (isAccepted: boolean): string =>
  isAccepted ? t.collaborator.inviteAccepted : t.collaborator.inviteDeclined

interface CardProps {
  invite: Invite
  /** Answers whether it worked. */
  onAnswer: (isAccepted: boolean) => Promise<boolean>
}

/** Keeps its place when it is answered: a second tap that comes late would hit the next one. */
function InviteCard({ invite: { inviter, project }, onAnswer }: CardProps) {
  // Undefined means not answered yet, which is different from false, a declined invite. Testing
  // for falsy here would show the buttons again after a decline.
  const [isAccepted, setAccepted] = useState<boolean>()
  const answer = async (isAccepted: boolean) => {
    // Set only after a success. After a failure the buttons remain, and if the invite is still in
    // the reloaded list, the user can try again.
    if (await onAnswer(isAccepted)) setAccepted(isAccepted)
  }
  return (
    <section className={styles.card} aria-label={project.title}>
      <Avatar name={inviter.fullName} picture={inviter.profileIcon} colorIndex={inviter.id} size={44} />
      <div className={styles.texts}>
        <h2 className={styles.title} dir="auto">
          {project.title}
        </h2>
        <p className={styles.inviter}>{t.collaborator.invitedBy(inviter)}</p>
      </div>
      <div className={styles.answers}>
        {isAccepted === undefined ? (
          <>
            <Button primary onPress={() => answer(true)}>
              {t.collaborator.accept}
            </Button>
            <Button onPress={() => answer(false)}>{t.collaborator.decline}</Button>
          </>
        ) : (
          <p className={styles.inviter}>{outcomeOf(isAccepted)}</p>
        )}
      </div>
    </section>
  )
}
