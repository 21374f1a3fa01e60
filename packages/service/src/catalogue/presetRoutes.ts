import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { list, object, oneOf, record } from '@quavella/qutils/codecs'
import { answers, type Content, get } from '@quavella/qv_api_client/contract/call'
import {
  instrumentCalls,
  type KeyMap,
  presetCalls,
  publishedPaths,
} from '@quavella/qv_api_client/contract/catalogue'
import { id, line } from '@quavella/qv_api_client/contract/fields'
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import type { Accounts } from '../accounts/Accounts.ts'
import { answering } from '../requests/answering.ts'
import { read } from '../requests/read.ts'
import { ServiceError } from '../ServiceError.ts'
import type { CatalogueSounds } from './CatalogueSounds.ts'
import { checkView } from './checkView.ts'
import type { Presets } from './Presets.ts'
import { seedFolder } from './Seed.ts'

const published = {
  preview: get(`/static${publishedPaths.presetPreview}`, { presetId: id }, answers<Content>()),
  keyMap: get(`/static${publishedPaths.keyMap}`, { instrumentId: id }, answers<KeyMap>()),
  file: get(`/static${publishedPaths.instrumentFile}`, { instrumentId: id, file: line }, answers<Content>()),
}

/** A preset without these would keep the app from reading all others. */
const channelParams = record({ v: oneOf(1), fx: list(object) })

export interface PresetParts {
  readonly accounts: Accounts
  readonly presets: Presets
  readonly sounds: CatalogueSounds
}

/** Presets, and the samples that they play. */
export function presetRoutes(service: FastifyInstance, { accounts, presets, sounds }: PresetParts) {
  const answer = answering(service)
  const answerAnybody = answering(service, { config: { access: 'anybody' } })

  answer(presetCalls.presetsAndInstruments, async ({ view }, { user, origin }) => {
    checkView(view, user, accounts)
    return presets.view(view, user.id, origin)
  })

  answer(presetCalls.save, async (preset, { user }) => {
    read(channelParams, preset.channelParams)
    return presets.save(user.id, preset)
  })

  answer(presetCalls.delete, async ({ id }, { user }) => {
    if (!presets.delete(user.id, id)) throw new ServiceError('NotFoundException', 'You have no such preset.')
    return {}
  })

  const sendPreview = async ({ presetId }: { presetId: string }, _: unknown, reply: FastifyReply) => {
    const preset = presets.findPublished(presetId)
    if (!preset) throw new ServiceError('NotFoundException', 'There is no such preset.')
    return sounds.send(reply, await sounds.getPreview(preset, reply.raw))
  }
  answer(presetCalls.preview, sendPreview)
  answerAnybody(published.preview, sendPreview)

  const folderOf = (instrumentId: string) => {
    if (presets.hasInstrument(instrumentId)) return join(seedFolder, 'instruments', instrumentId)
    throw new ServiceError('NotFoundException', 'There is no such instrument.')
  }
  const readKeyMap = async ({ instrumentId }: { instrumentId: string }): Promise<KeyMap> =>
    JSON.parse(await readFile(join(folderOf(instrumentId), 'keymap_l_single.json'), 'utf8'))
  answer(instrumentCalls.keyMap, readKeyMap)
  answerAnybody(published.keyMap, readKeyMap)

  const sendFile = async (
    { instrumentId, file }: { instrumentId: string; file: string },
    { url }: FastifyRequest,
    reply: FastifyReply,
  ) => {
    // A closing slash asks where a sample lies that somebody has uploaded, and nobody can.
    if (/\/(\?|$)/.test(url)) throw new ServiceError('NotFoundException', 'There is no such sample.')
    return reply.sendFile(file, folderOf(instrumentId))
  }
  answer(instrumentCalls.file, sendFile)
  answerAnybody(published.file, sendFile)
}
