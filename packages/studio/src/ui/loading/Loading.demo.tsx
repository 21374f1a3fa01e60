/*
 * Shows what a screen looks like while songs load, once they are there, when there are none and
 * after two kinds of failure. The two toggles hold which answer comes and how late, and useLoaded
 * passes the outcome to LoadFrame. Turning a toggle asks for nothing by itself: its setting counts
 * from the next press of the button that reloads.
 */
import { OfflineException } from '@quavella/qapirequest/RemoteException'
import { useState } from 'react'
import { Button } from '../controls/Button.tsx'
import { PillToggle } from '../controls/PillToggle.tsx'
import { EmptyState } from '../lists/EmptyState.tsx'
import { ListRow } from '../lists/ListRow.tsx'
import { LoadFrame } from '../pages/LoadFrame.tsx'
import { useLoaded } from './useLoaded.ts'

const errorReporting = { reportException: () => {} }

const after = (milliseconds: number) =>
  new Promise((resolve) => {
    setTimeout(resolve, milliseconds)
  })

/**
 * The keys are also the texts of the toggle, in this order. Each one is called anew for every
 * load.
 */
const answers = {
  Songs: () => ['Morning', 'Noon', 'Evening'],
  None: () => [],
  Failure: () => {
    throw new Error('Oops')
  },
  Offline: () => {
    // isUnanswered counts an error of this class as one where nobody has answered.
    throw new OfflineException({ message: 'No answer', uri: '/api/projects', statusCode: 0 })
  },
}

export function Loading() {
  const [answer, setAnswer] = useState<keyof typeof answers>('Songs')
  const [delay, setDelay] = useState(100)
  // The function is async, so what an answer throws becomes a rejection. useLoaded handles only
  // those: an error thrown at once would leave its isLoading at true.
  const songs = useLoaded(async (): Promise<string[]> => {
    await after(delay)
    return answers[answer]()
  })
  return (
    <>
      <div style={{ display: 'flex', flexWrap: 'wrap', gap: 16, alignItems: 'center' }}>
        <div style={{ overflow: 'auto', maxWidth: '100%' }}>
          <PillToggle
            aria-label="Answer"
            value={answer}
            onChange={setAnswer}
            items={(Object.keys(answers) as (keyof typeof answers)[]).map((value) => ({
              value,
              text: value,
            }))}
          />
        </div>
        <PillToggle
          aria-label="Speed"
          value={delay}
          onChange={setDelay}
          items={[
            { value: 100, text: 'Quick' },
            { value: 3000, text: 'Slow' },
          ]}
        />
        <Button minimumDuration={0} onPress={songs.reload}>
          Load anew
        </Button>
      </div>
      <div style={{ height: 520, margin: '16px -16px 0' }}>
        <LoadFrame loaded={songs} errorReporting={errorReporting}>
          {(names) =>
            names.length > 0 ? (
              names.map((name) => (
                <ListRow key={name} title={name} subtitle={songs.isLoading && 'Loading anew'} />
              ))
            ) : (
              <EmptyState
                title="No songs yet"
                message="What you record, play or build of loops will be here."
              >
                <Button primary icon="add" onPress={() => setAnswer('Songs')}>
                  New
                </Button>
              </EmptyState>
            )
          }
        </LoadFrame>
      </div>
    </>
  )
}
