/*
 * Answers requests for presets, their previews, and the key maps and samples of instruments.
 * Previews, key maps and samples have two addresses each, one for signed-in users and one under
 * /static for anybody, and both lead to the same handler, so a change to a handler affects both.
 * Presets are kept and found by Presets, previews come from the sounds, and instrument files are
 * read from the seed folder.
 */
import { readFile, stat } from 'node:fs/promises'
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
import type { FastifyReply, FastifyRequest } from 'fastify'
import type { Accounts } from '../accounts/Accounts.ts'
import { answering } from '../requests/answering.ts'
import { read } from '../requests/read.ts'
import { found, ServiceError } from '../requests/ServiceError.ts'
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

interface PresetParts {
  readonly accounts: Accounts
  readonly presets: Presets
  readonly sounds: CatalogueSounds
}

const answer = answering<PresetParts>()
/**
 * Same parts as above, but without the need to be signed in. Whatever is registered with it has to
 * be fit for everybody.
 */
const answerAnybody = answering<PresetParts>({ config: { access: 'anybody' } })

/** Presets, and the samples that they play. */
export const presetRoutes = [
  answer(presetCalls.presetsAndInstruments, async ({ view }, { user, origin }, { accounts, presets }) => {
    checkView(view, user, accounts)
    return presets.view(view, user.id, origin)
  }),

  answer(presetCalls.save, async (preset, { user }, { presets }) => {
    // Called for its check alone: it throws on parameters of the wrong form, so such a preset is
    // not stored.
    read(channelParams, preset.channelParams)
    return presets.save(user.id, preset)
  }),

  answer(presetCalls.delete, async ({ id }, { user }, { presets }) => {
    // The user's id goes along, so somebody else's preset is answered like one that does not
    // exist.
    if (!presets.delete(user.id, id)) throw new ServiceError('NotFoundException', 'You have no such preset.')
    return {}
  }),

  answer(presetCalls.preview, sendPreview),
  answerAnybody(published.preview, sendPreview),

  answer(instrumentCalls.keyMap, readKeyMap),
  answerAnybody(published.keyMap, readKeyMap),

  answer(instrumentCalls.file, sendFile),
  answerAnybody(published.file, sendFile),
]

async function sendPreview(
  { presetId }: { readonly presetId: string },
  _: FastifyRequest,
  { presets, sounds }: PresetParts,
  reply: FastifyReply,
) {
  // Looks among published presets on both addresses, so signing in does not open the preview of a
  // pending one.
  const preset = found(presets.findPublished(presetId), 'There is no such preset.')
  return sounds.send(reply, await sounds.getPreview(preset, reply.raw))
}

function folderOf(instrumentId: string, { presets }: PresetParts): string {
  // The id becomes part of a path only after it is known to be an instrument, which keeps made-up
  // ids out of the file system.
  if (presets.hasInstrument(instrumentId)) return join(seedFolder, 'instruments', instrumentId)
  throw new ServiceError('NotFoundException', 'There is no such instrument.')
}

async function readKeyMap(
  { instrumentId }: { readonly instrumentId: string },
  _: FastifyRequest,
  parts: PresetParts,
): Promise<KeyMap> {
  const folder = folderOf(instrumentId, parts)
  const keyMap: KeyMap = JSON.parse(await readFile(join(folder, 'keymap_l_single.json'), 'utf8'))
  // The sizes keep the order of the samples: files of 100 and 250 bytes give '100 250', and a
  // reader matches them by position. One missing file fails the whole key map.
  const files = await Promise.all(keyMap.samples.map(({ file }) => stat(join(folder, file))))
  return { ...keyMap, sizes: files.map(({ size }) => size).join(' ') }
}

async function sendFile(
  { instrumentId, file }: { readonly instrumentId: string; readonly file: string },
  { url }: FastifyRequest,
  parts: PresetParts,
  reply: FastifyReply,
) {
  // A closing slash asks where a sample lies that somebody has uploaded, and nobody can.
  if (/\/(\?|$)/.test(url)) throw new ServiceError('NotFoundException', 'There is no such sample.')
  // The folder is given as the root for this one answer, so the file name is looked up within that
  // instrument.
  return reply.sendFile(file, folderOf(instrumentId, parts))
}
