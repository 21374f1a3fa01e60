/*
 * Shows avatars alone, in piles and at the start of list rows, all from one list of people. The
 * list is cut from its front, so the order of the people decides who appears where.
 */
import { ListRow } from '../lists/ListRow.tsx'
import { Avatar, type Person } from './Avatar.tsx'
import { AvatarGroup } from './AvatarGroup.tsx'

const picture = `${import.meta.env.BASE_URL}icons/icon-192.png`

/**
 * Names serve as keys below, so no two may be alike. The picture at `/gone.png` is meant to fail,
 * which leaves the initials in sight.
 */
const people: Person[] = [
  { name: 'Ada Lovelace', colorIndex: 0, isPresent: true },
  { name: 'clara', colorIndex: 1 },
  { name: 'With A Picture', colorIndex: 2, picture },
  { name: 'Whose Picture Is Gone', colorIndex: 3, picture: '/gone.png', isPresent: true },
  { name: 'Élise de la Rue', colorIndex: 4 },
  { name: 'invited@example.org', colorIndex: undefined },
  { name: '', colorIndex: 5 },
]

const row = { display: 'flex', flexWrap: 'wrap', gap: 16, alignItems: 'center', margin: '16px 0' } as const

/**
 * A pile shows three people at most, so only the one of six has a count, "+3".
 */
export const Avatars = () => (
  <>
    <div style={row}>
      {people.map((person) => (
        <Avatar key={person.name} {...person} />
      ))}
      <Avatar name="Of another size" picture={picture} colorIndex={6} size={44} />
    </div>
    <div style={row}>
      {[1, 2, 3, 6].map((count) => (
        <AvatarGroup key={count} people={people.slice(0, count)} counted />
      ))}
    </div>
    <div style={{ margin: '0 -16px' }}>
      {people.slice(0, 3).map((person) => (
        <ListRow
          key={person.name}
          start={<Avatar {...person} />}
          title={person.name}
          subtitle={person.isPresent && 'Is here now'}
        />
      ))}
    </div>
  </>
)
