import { t } from '../../i18n/strings.ts'
import { Input } from '../../ui/controls/Input.tsx'
import { SheetWithHeader } from '../../ui/controls/SheetWithHeader.tsx'

interface Props {
  link: string
  onClose: () => void
}

/** The link to copy by hand, selected, where the browser neither shares nor copies. */
export const InviteLink = ({ link, onClose }: Props) => (
  <SheetWithHeader title={t.collaborator.shareCollaborationLink} onClose={onClose}>
    <Input
      aria-label={t.collaborator.shareCollaborationLink}
      helperText={t.collaborator.shareCollaborationLinkSubtitle}
      value={link}
      readOnly
      autoFocus
    />
  </SheetWithHeader>
)
