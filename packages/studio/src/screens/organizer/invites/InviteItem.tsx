/*
 * Draws an invite as a row with the project's title, and calls onPress without saying which invite
 * it was, so the caller has to bind that.
 */
import { t } from '../../../i18n/strings.ts'
import type { Invite } from '../../../song/collaboration/InviteService.ts'
import { IconTile } from '../../../ui/lists/IconTile.tsx'
import { ListRow } from '../../../ui/lists/ListRow.tsx'

export const InviteItem = ({ invite, onPress }: { invite: Invite; onPress: () => void }) => (
  <ListRow
    data-testid={`invite_item_${invite.id}`}
    aria-label={t.organizer.inviteRowLabel({ name: invite.project.title })}
    start={<IconTile icon="mail" />}
    title={invite.project.title}
    onPress={onPress}
  />
)
