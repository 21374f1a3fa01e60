import { t } from '../../i18n/strings.ts'
import { AppBar, type AppBarProps } from '../controls/AppBar.tsx'
import { IconButton } from '../controls/IconButton.tsx'
import { useRouter } from '../router/useRouter.ts'

/** An app bar whose back button never leaves the app. */
export function SafeAppBar(props: Omit<AppBarProps, 'leading'>) {
  const { pop } = useRouter()
  return (
    <AppBar
      {...props}
      leading={<IconButton icon="arrowLeft" aria-label={t.organizer.goBack} onPress={() => pop()} />}
    />
  )
}
