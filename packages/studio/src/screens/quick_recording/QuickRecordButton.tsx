/*
 * Puts a button over a page and, once pressed, a panel that records, names and saves an idea. One
 * `QuickRecordingSession` holds the recording and its stage; the components here show that stage
 * and hand presses back to it. The panel opens by a press, or by the session when it finds an idea
 * left from before. A successful save closes the panel first and then reports the new project's
 * id.
 */
import { useContext, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { localizeDate } from '../../i18n/locale.ts'
import { t } from '../../i18n/strings.ts'
import { AsyncTextButton } from '../../ui/controls/AsyncTextButton.tsx'
import { Button } from '../../ui/controls/Button.tsx'
import { IconButton } from '../../ui/controls/IconButton.tsx'
import { Input } from '../../ui/controls/Input.tsx'
import { LoadIndicator } from '../../ui/controls/LoadIndicator.tsx'
import { OnTopContext, useBackButton } from '../../ui/router/useRouter.ts'
import { useStream } from '../../ui/store/useStream.ts'
import { TamaroIcon } from '../../ui/themes/TamaroIcon.tsx'
import { makeOthersInert } from './makeOthersInert.ts'
import styles from './QuickRecording.module.css'
import { type QuickRecordingNeeds, QuickRecordingSession } from './QuickRecordingSession.ts'
import { QuickRecordTarget } from './QuickRecordTarget.tsx'

interface Props {
  services: QuickRecordingNeeds
  onSaved: (projectId: string) => void
}

/** Floats over the list of songs, for an idea that has none yet. It records as soon as it opens. */
export function QuickRecordButton({ services, onSaved }: Props) {
  // Made once, at the first render, and kept for the life of the component. Other `services` in a
  // later render don't reach it.
  const [session] = useState(() => new QuickRecordingSession(services))
  const [isOpen, setOpen] = useState(false)
  const isOnTop = useContext(OnTopContext)
  // Connected only while this page is on top. When another page covers it, or it unmounts, the
  // cleanup closes the panel and `leave` ends the recording but keeps the take, so that the next
  // `connect` can find it and open the panel again.
  useEffect(() => {
    if (!isOnTop) return
    const leave = session.connect(() => setOpen(true))
    return () => {
      setOpen(false)
      leave()
    }
  }, [session, isOnTop])
  const isRecording = useStream(session.state, ({ stage }) => stage === 'recording')
  // Whoever leaves then is offered the idea when they come back.
  useBackButton(isRecording ? () => void session.toggle() : undefined)
  const panel = useRef<HTMLDialogElement>(null)
  // Runs after the dialog is in the document and before the browser paints. What `makeOthersInert`
  // returns serves as the cleanup, so it runs when the panel closes or the button unmounts.
  useLayoutEffect(() => {
    if (isOpen && panel.current) return makeOthersInert(panel.current)
  }, [isOpen])

  // The panel is there before the microphone is, and shows the waiting stage until then. `toggle`
  // would stop a recording that already runs.
  function open() {
    setOpen(true)
    void session.toggle()
  }
  // Discards the take for good. If the session has found several ideas, closing one lets it offer
  // the next, which opens the panel again.
  function close() {
    setOpen(false)
    void session.close()
  }
  async function save(title: string) {
    const projectId = await session.save(title)
    // No id means that the save failed or that the user has left the idea meanwhile. Closing here
    // would discard a take that can still be saved.
    if (projectId === undefined) return
    // Deletes nothing that was saved: after a success the session no longer holds the kept take,
    // so `close` only resets it.
    close()
    onSaved(projectId)
  }

  return (
    <>
      <QuickRecordTarget onPress={open} />
      {isOpen && (
        <>
          <div className={styles.backdrop} />
          <dialog
            ref={panel}
            open
            className={styles.panel}
            aria-label={t.contributor.quickRecording}
            tabIndex={-1}
          >
            <header className={styles.header}>
              <TamaroIcon icon="mic" width={16} />
              <h2 className={styles.title}>{t.contributor.quickRecording}</h2>
              <IconButton icon="delete" aria-label={t.contributor.delete} onPress={close} />
            </header>
            <QuickRecording session={session} onSave={save} />
          </dialog>
        </>
      )}
    </>
  )
}

interface QuickRecordingProps {
  session: QuickRecordingSession
  onSave: (title: string) => Promise<void>
}

function QuickRecording({ session, onSave }: QuickRecordingProps) {
  const stage = useStream(session.state, (state) => state.stage)
  // Both stages share one branch, so the form stays mounted while it saves, and the typed title is
  // still there after a failure.
  if (stage === 'naming' || stage === 'saving') {
    return (
      <QuickRecordingSave
        knownTitle={session.title}
        isSaving={stage === 'saving'}
        onSave={onSave}
        onClear={session.discard}
      />
    )
  }
  return (
    <div className={styles.content}>
      <Levels session={session} />
      <Button onPress={session.toggle}>
        {stage === 'recording' ? t.contributor.stopRecording : t.contributor.startRecording}
      </Button>
    </div>
  )
}

/** The newest at the right. */
function Levels({ session }: { session: QuickRecordingSession }) {
  // Levels are decibels, from -100 for silence up to 0 for a peak of 1. A level of -100 gives -30
  // and is raised to a height of 1, -30 gives 40, and 0 gives 70, which is cut to 60.
  const levels = useStream(session.state, (state) => state.levels)
  return (
    <div className={styles.levels} data-testid="amplitude-row" aria-hidden="true">
      {levels.map((level, index) => (
        <span key={index} style={{ height: Math.min(60, Math.max(level + 70, 1)) }} />
      ))}
    </div>
  )
}

interface SaveProps {
  knownTitle: string | undefined
  isSaving: boolean
  onSave: (title: string) => Promise<void>
  onClear: () => Promise<void>
}

function QuickRecordingSave({ knownTitle, isSaving, onSave, onClear }: SaveProps) {
  // Kept in state so that the suggested name stays the same while the form is open, even past
  // midnight.
  const [defaultName] = useState(() => `Song idea - ${localizeDate(new Date())}`)
  const [title, setTitle] = useState(knownTitle ?? defaultName)
  // An emptied field is saved under the default name. The field itself may stay empty, since `??`
  // above replaces only a missing title.
  const save = () => onSave(title || defaultName)
  return (
    <div className={styles.content}>
      <Input
        autoFocus
        clearButton
        aria-label={t.organizer.renameProject}
        hintText={defaultName}
        value={title}
        onChange={setTitle}
        onSubmitted={save}
      />
      <div className={styles.actions}>
        <AsyncTextButton className={styles.again} onPress={onClear}>
          <TamaroIcon icon="undo" width={16} />
          {t.contributor.reRecord}
        </AsyncTextButton>
        <Button
          primary
          themeSet="inverted"
          aria-label={t.contributor.save}
          aria-busy={isSaving}
          onPress={save}
        >
          <span className={styles.save}>
            {t.contributor.save}
            {isSaving && <LoadIndicator strokeWidth={3} color="var(--text-subdued)" />}
          </span>
        </Button>
      </div>
    </div>
  )
}
