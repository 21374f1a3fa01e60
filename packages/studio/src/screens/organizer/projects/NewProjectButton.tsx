/*
 * Draws the rounded, raised button for a new project and leaves all the work to the onPress it is
 * given.
 */
import { t } from '../../../i18n/strings.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import type { Press } from '../../../ui/controls/usePreventDoublePress.ts'

export const NewProjectButton = ({ onPress }: { onPress: Press }) => (
  <Button
    primary
    icon="add"
    data-testid="new-project-button"
    style={{ borderRadius: 22, boxShadow: '0 4px 12px rgb(0 0 0 / 20%)' }}
    onPress={onPress}
  >
    {t.organizer.projects.newButton}
  </Button>
)
