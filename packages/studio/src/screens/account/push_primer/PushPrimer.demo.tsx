/*
 * Shows PushPrimer on a demo page, with buttons that do nothing.
 */
import { FullPages } from '../../demo/FullPages.tsx'
import { PushPrimer } from './PushPrimerContainer.tsx'

const later = async () => {}

export const PushPrimerPage = () => (
  <FullPages pages={{ 'Push primer': () => <PushPrimer onTurnOn={later} onNotNow={later} /> }} />
)
