import { ListRow } from '../lists/ListRow.tsx'
import { Avatar, type Person } from './Avatar.tsx'
import { AvatarGroup } from './AvatarGroup.tsx'

const picture = `${import.meta.env.BASE_URL}icons/icon-192.png`

const people: Person[] = [
  { name: 'Ada Lovelace', isPresent: true },
  { name: 'clara' },
  { name: 'With A Picture', picture },
  { name: 'Whose Picture Is Gone', picture: '/gone.png', isPresent: true },
  { name: 'Élise de la Rue' },
  { name: '' },
]

const row = { display: 'flex', flexWrap: 'wrap', gap: 16, alignItems: 'center', margin: '16px 0' } as const

export const Avatars = () => (
  <>
    <div style={row}>
      {people.map((person, index) => (
        <Avatar key={person.name} {...person} colorIndex={index} />
      ))}
      <Avatar name="Of another size" picture={picture} colorIndex={6} size={44} />
    </div>
    <div style={row}>
      {[1, 2, 3, 6].map((count) => (
        <AvatarGroup key={count} people={people.slice(0, count)} counted />
      ))}
    </div>
    <div style={{ margin: '0 -16px' }}>
      {people.slice(0, 3).map((person, index) => (
        <ListRow
          key={person.name}
          start={<Avatar {...person} colorIndex={index} />}
          title={person.name}
          subtitle={person.isPresent && 'Is here now'}
        />
      ))}
    </div>
  </>
)
