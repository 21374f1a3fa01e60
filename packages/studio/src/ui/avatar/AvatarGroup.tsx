import styles from './Avatar.module.css'
import { Avatar, type Person } from './Avatar.tsx'

interface Props {
  people: readonly Person[]
  /** How many of them show. */
  max?: number
  /** Says how many more there are. */
  counted?: boolean
}

/** People in a pile, the first one at the left and on top. */
export function AvatarGroup({ people, max = 3, counted = false }: Props) {
  const avatars = people.slice(0, max).map((person, index) => <Avatar key={index} {...person} />)
  return (
    <span className={styles.group} aria-hidden="true">
      {counted && people.length > max && <span className={styles.rest}>+{people.length - max}</span>}
      {/* What comes later lies on top. */}
      {avatars.reverse()}
    </span>
  )
}
