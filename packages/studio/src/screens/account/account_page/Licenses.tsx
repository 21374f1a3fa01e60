/*
 * Shows the app's version and its licences in a full-screen sheet. showLicenses opens the sheet
 * and passes its close function to the component, which loads the text through useLoaded and makes
 * a fold-out of each entry. There is a load indicator until an answer is there, and the answer
 * then carries either a value or an error.
 */
import { t } from '../../../i18n/strings.ts'
import { AppBar } from '../../../ui/controls/AppBar.tsx'
import { IconButton } from '../../../ui/controls/IconButton.tsx'
import { LoadIndicator } from '../../../ui/controls/LoadIndicator.tsx'
import { useLoaded } from '../../../ui/loading/useLoaded.ts'
import { FullScreenSheet } from '../../../ui/modal/Modal.ts'
import { showModal } from '../../../ui/modal/showModal.ts'
import styles from './Licenses.module.css'

interface Props {
  appVersion: string
  onClose: () => void
}

/** Whose sounds and software these are, as the build lists them: a title above each text. */
async function loadLicenses(): Promise<readonly [title: string, text: string][]> {
  const response = await fetch(`${import.meta.env.BASE_URL}licenses.txt`)
  // fetch resolves for a 404 as well, so without this check the text of an error page would be
  // listed as licences.
  if (!response.ok) throw new Error(`The list of licences is missing: ${response.status}`)
  // A line of exactly 80 hyphens parts two entries. The line breaks after it go too, or the next
  // entry would start with an empty title.
  const entries = (await response.text()).split(/\n-{80}\n+/)
  return entries.map((entry) => {
    // "Foo", an empty line and "Some terms" become the title "Foo" and the text "Some terms".
    const [title = '', ...lines] = entry.split('\n')
    return [title, lines.join('\n').trim()]
  })
}

export const showLicenses = (appVersion: string) =>
  showModal(new FullScreenSheet((close) => <Licenses appVersion={appVersion} onClose={close} />))

function Licenses({ appVersion, onClose }: Props) {
  const { answer } = useLoaded(loadLicenses)
  return (
    <>
      <AppBar
        title={`Quavella ${appVersion}`}
        leading={<IconButton icon="cancel" aria-label={t.common.cancel} onPress={onClose} />}
      />
      {!answer && <LoadIndicator />}
      <div className={styles.list}>
        {answer && 'error' in answer && t.common.errorLoading}
        {answer &&
          'value' in answer &&
          answer.value.map(([title, text]) => (
            <details key={title}>
              <summary className={styles.title}>{title}</summary>
              <p className={styles.text}>{text}</p>
            </details>
          ))}
      </div>
    </>
  )
}
