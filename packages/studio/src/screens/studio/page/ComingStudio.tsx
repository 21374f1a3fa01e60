import { Project } from '@quavella/qproject/project/Project'
import { AnimationValue } from '../../../ui/motion/AnimationValue.ts'
import { TransportControls } from '../../arranger/transport/TransportControls.tsx'
import { InviteButton } from '../../collaboration/InviteButton.tsx'
import { BottomNavigation } from '../navigation/BottomNavigation.tsx'
import styles from './ComingStudio.module.css'
import { Studio } from './Studio.tsx'

const ignore = () => {}

/** What stands there until the song does. The texts of the header and the tracks come from what was kept of it. */
export const ComingStudio = ({ isEmpty }: { isEmpty: boolean }) => (
  <Studio
    project={Project.empty}
    splitView={new AnimationValue()}
    onBack={ignore}
    collaborators={<InviteButton onPress={ignore} />}
    timeline={<ul id="coming-tracks" className={styles.tracks} />}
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
