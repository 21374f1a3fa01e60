import { useLocation, useNavigate } from 'react-router'
import { t } from '../../i18n/strings.ts'
import { AppBar, type AppBarProps } from './AppBar.tsx'
import { IconButton } from './IconButton.tsx'

/** An app bar whose back button never leaves the app. */
export function SafeAppBar(props: Omit<AppBarProps, 'leading'>) {
  const navigate = useNavigate()
  // The page that a visit begins with has this key: what lies before it is not the app.
  const isFirst = useLocation().key === 'default'
  const goBack = () => (isFirst ? navigate('/', { replace: true }) : navigate(-1))
  return (
    <AppBar
      {...props}
      leading={<IconButton icon="arrowLeft" aria-label={t.organizer.goBack} onPress={goBack} />}
    />
  )
}
