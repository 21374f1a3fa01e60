import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { HistoryManager } from '@quavella/acp/history/HistoryManager'
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { CombinedMarshaller } from '@quavella/freedux/CombinedMarshaller'
import { Slice } from '@quavella/freedux/Slice'
import { type BaseStore, Store } from '@quavella/freedux/Store'
import { Project } from '@quavella/qproject/project/Project'
import { AnimationValue } from '../../../ui/motion/AnimationValue.ts'
import { StoreContext } from '../../../ui/store/useSubState.ts'
import { TransportActions } from '../../arranger/transport/TransportActions.ts'
import { TransportControlsContainer } from '../../arranger/transport/TransportControls.tsx'
import { BottomNavigation } from '../navigation/BottomNavigation.tsx'
import { ProjectMenu } from './ProjectMenu.tsx'
import { Studio } from './Studio.tsx'

/** As much as the transport shows: nothing has been played or changed yet. */
class Untouched extends Slice {
  override readonly subStates = [new AudioState(), HistoryState.empty]
}

export const untouchedStore = (): Promise<BaseStore> =>
  Store.fromSlices(
    [new Untouched()],
    {},
    (interpreter) => new HistoryManager(interpreter, new CombinedMarshaller([])),
  )

const ignore = async () => {}

/** What stands there until the song does. The texts of the header come from what was kept of it. */
export const ComingStudio = ({ store, isEmpty }: { store: BaseStore; isEmpty: boolean }) => (
  <StoreContext value={store}>
    <Studio
      project={Project.empty}
      splitView={new AnimationValue()}
      onBack={ignore}
      actions={
        <ProjectMenu
          isMetronomeOn={false}
          isExporting={false}
          actions={{
            rename: ignore,
            changeTempo: ignore,
            changeKey: ignore,
            toggleMetronome: ignore,
            export: ignore,
          }}
        />
      }
      contextualTitle={undefined}
      timeline={undefined}
      transportBar={
        <TransportControlsContainer
          actions={
            new TransportActions({
              store,
              audioController: { setCycleState: ignore, setTimelinePosition: ignore },
              showMessage: ignore,
              position: () => 0,
            })
          }
          isPlaying={false}
          togglePlay={ignore}
        />
      }
      editors={undefined}
      bottomNavigation={
        <BottomNavigation
          onPressItem={ignore}
          onLoops={ignore}
          onInstrument={ignore}
          onVoice={ignore}
          onImport={ignore}
        />
      }
      isEmpty={isEmpty}
      isRecording={false}
      openSheet={undefined}
    />
  </StoreContext>
)
