/*
 * Sends the answer to an invite and turns a failure into a message and a false, so callers test
 * the result instead of catching. What happens next, such as a refresh or opening the song, is
 * left to them.
 */
import { t } from '../../../i18n/strings.ts'
import type { Named } from '../../../services/Services.ts'
import type { Invite } from '../../../song/collaboration/InviteService.ts'

export type AnswerNeeds = Named<'InviteService' | 'SnackBarService' | 'TrackingService'>

/** Accepts or declines, and tells the user when that fails. Answers whether it worked. */
export async function answerInvite(
  services: AnswerNeeds,
  { id }: Invite,
  isAccepted: boolean,
): Promise<boolean> {
  const { inviteService, snackBarService, trackingService } = services
  try {
    await (isAccepted ? inviteService.acceptInvite(id) : inviteService.declineInvite(id))
  } catch (error) {
    const { failedToAcceptInvite, failedToDeclineInvite } = t.collaborator
    const message = isAccepted ? failedToAcceptInvite : failedToDeclineInvite
    snackBarService.showSnackBarAndReportError(message, error)
    // Returns before the event is logged, so that failed answers aren't counted.
    return false
  }
  // A declined invite is logged as Rejected, unlike the wording elsewhere.
  trackingService.logEvent('Invite', { action: isAccepted ? 'Accepted' : 'Rejected' })
  return true
}
