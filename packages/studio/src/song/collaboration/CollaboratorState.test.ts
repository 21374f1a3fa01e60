/*
 * Checks who may invite others: it takes an activated account and the letter "i" in the roles of a
 * member.
 */
import { user1 } from '@quavella/qv_api_client/users/User1'
import { expect, test } from 'vitest'
import { toAcpUser } from '../../app/user/toAcpUser.ts'
import { CollaboratorState } from './CollaboratorState.ts'

const person = (id: number, activated = true) => user1.read({ id, profileIcon: '', activated })
/**
 * The third and fourth entries have no roles, which marks them as only invited. The fourth has no
 * user either, so its id is undefined like that of a signed-out user; the missing roles keep the
 * two from matching.
 */
const people = new CollaboratorState({
  collaborators: [
    { user: person(1), roles: 'i' },
    { user: person(2), roles: '' },
    { user: person(3) },
    { invitedEmail: 'ida@example.org' },
  ],
  recentCollaborators: [],
})

test.each([
  ['a member who has the right to', person(1), true],
  ['no other member', person(2), false],
  ['nobody who is only invited', person(3), false],
  ['no stranger', person(4), false],
  ['nobody whose account is not activated', person(1, false), false],
  ['nobody before anybody is signed in', undefined, false],
])('%s may invite others', (_, user, expected) => {
  expect(people.canUserInvite(user && toAcpUser(user))).toBe(expected)
})
