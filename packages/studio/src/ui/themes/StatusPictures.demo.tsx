/*
 * Shows a set of status pictures in three rows, one for each size, so that they can be compared
 * down to 40 pixels, the smallest at which they stay clear.
 */
import { StatusPicture, type StatusPictureName } from './StatusPicture.tsx'

const names: readonly StatusPictureName[] = [
  'empty-project',
  'empty-list',
  'load-failed',
  'no-connection',
  'unexpected-error',
]

export const StatusPictures = () => (
  <div style={{ display: 'grid', gap: 24 }}>
    {[128, 64, 40].map((size) => (
      <div key={size} style={{ display: 'flex', flexWrap: 'wrap', gap: 24 }}>
        {names.map((name) => (
          <StatusPicture key={name} name={name} size={size} />
        ))}
      </div>
    ))}
  </div>
)
