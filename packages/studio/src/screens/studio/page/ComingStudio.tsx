import { Project } from '@quavella/qproject/project/Project'
import { AnimationValue } from '../../../ui/motion/AnimationValue.ts'
import { TransportControls } from '../../arranger/transport/TransportControls.tsx'
import { BottomNavigation } from '../navigation/BottomNavigation.tsx'
import { Studio } from './Studio.tsx'

const ignore = () => {}

/** What stands there until the song does. The texts of the header come from what was kept of it. */
export const ComingStudio = ({ isEmpty }: { isEmpty: boolean }) => (
  <Studio
    project={Project.empty}
    splitView={new AnimationValue()}
    onBack={ignore}
    transportBar={
      <TransportControls
        isPlaying={false}
        isCycling={false}
        goToStart={ignore}
        togglePlay={ignore}
        toggleCycle={ignore}
      />
    }
    bottomNavigation={
      <BottomNavigation onLoops={ignore} onInstrument={ignore} onVoice={ignore} onImport={ignore} />
    }
    isEmpty={isEmpty}
  />
)
