/*
 * Runs the administration commands on the data folder of a test studio and checks their effect
 * through that studio's service, by logging in and listing projects.
 */
import { folderCalls } from '@quavella/qv_api_client/contract/projects'
import { afterAll, expect, test } from 'vitest'
import { TestStudio } from '../testing/TestStudio.ts'
import { administer } from './administer.ts'

const studio = new TestStudio()
afterAll(() => studio.close())

const tell = (...words: string[]) =>
  administer(words, { port: 0, hosts: [], dataFolder: studio.folder, appFolder: '' })
const pair = (...names: string[]) => tell('pair', ...names)

test('two users share a project, with accounts that they had or got', async () => {
  const ada = await studio.signIn('ada')
  // The printed text is the one place where the password appears. The line break after it ends the
  // match.
  const [password] = /(?<=password )\S+/.exec(await pair('ada', 'ben@example.org')) ?? []
  const ben = await studio.visitor()
  expect((await ben.logIn('ben@example.org', password)).statusCode).toBe(200)
  const listOf = async (visitor: typeof ben) =>
    (await visitor.get(folderCalls.searchSkeleton.path)).json()[0].projects
  const shared = { title: 'ada & ben', owner: expect.objectContaining({ id: ada.user.id }) }
  expect(await listOf(ben)).toContainEqual(expect.objectContaining(shared))
  expect(await listOf(ada)).toMatchObject([{ title: 'ada & ben' }])

  await expect(pair('eve@example.org', 'nobody')).rejects.toThrow('nobody is no e-mail address.')
  await expect(pair('eve@example.org', 'eve@example.org')).rejects.toThrow('What to do')
  // No account was left behind by the failed calls: 'nobody' is found to be no address before one
  // is made for Eve.
  expect((await ben.logIn('eve@example.org')).statusCode).toBe(401)
})

test('old mixes are deleted by their age in days', async () => {
  expect(await tell('mixes', '30')).toMatch('Mixes deleted: 0.')
  // The minus sign fails the check for digits, so no limit in the future is ever computed.
  await expect(tell('mixes', '-1')).rejects.toThrow('What to do')
})
