/*
 * Opens the dialogs that ask before a project is edited, an invite is answered or a project is
 * deleted. The first gives its answer as the value of its promise; the other two run the callbacks
 * that they were handed.
 */
import { t } from '../../../i18n/strings.ts'
import type { Invite } from '../../../song/collaboration/InviteService.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { CtaDialog, DynamicSizeSheet } from '../../../ui/modal/Modal.ts'
import { showModal } from '../../../ui/modal/showModal.ts'
import { InviteAction } from '../invites/InviteAction.tsx'

/** Editing may remove what others have written about a project. */
export const askAboutDiscussions = (): Promise<boolean | undefined> =>
  showModal(
    new CtaDialog<boolean>({
      title: t.organizer.projectHasComments,
      content: () => t.organizer.projectCommentsWarning,
      // Only true means to go on: the result can also be undefined, which has to count as a no.
      actions: (close) => (
        <>
          <Button onPress={() => close(false)}>{t.organizer.goBack}</Button>
          <Button primary onPress={() => close(true)}>
            {t.organizer.goToProject}
          </Button>
        </>
      ),
    }),
  )

type Answer = (invite: Invite) => Promise<unknown>

export const askAboutInvite = (invite: Invite, accept: Answer, decline: Answer): Promise<void> =>
  showModal(
    new DynamicSizeSheet<void>((close) => {
      // Closes first and doesn't wait for the answer, so the promise of the sheet may settle while
      // accepting or declining is still under way.
      const closeAnd = (answer: Answer) => () => {
        close()
        void answer(invite)
      }
      // `onClose` gets the bare `close`: the sheet goes away and the invite stays unanswered.
      return (
        <InviteAction
          invite={invite}
          onAccept={closeAnd(accept)}
          onDecline={closeAnd(decline)}
          onClose={close}
        />
      )
    }),
  )

/** Closes also when that fails: the failure is told elsewhere. */
export const confirmDelete = (title: string, onConfirm: () => Promise<unknown>): Promise<void> =>
  showModal(
    new CtaDialog({
      title: t.organizer.deleteProject,
      content: () => t.organizer.deleteProjectConfirm({ title }),
      // Here the work comes first: the dialog stays open until `onConfirm` settles. Cancelling
      // closes it without calling `onConfirm`.
      actions: (close) => (
        <>
          <Button onPress={() => close()}>{t.organizer.cancel}</Button>
          <Button primary onPress={() => onConfirm().finally(close)}>
            {t.organizer.ok}
          </Button>
        </>
      ),
    }),
  )
