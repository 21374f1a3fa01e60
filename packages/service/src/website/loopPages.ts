import { writeFile } from 'node:fs/promises'
import { MusicKey } from '@quavella/qpitch/MusicKey'
import { oneOf, only, optional, text, textUpTo } from '@quavella/qutils/codecs'
import { file } from '@quavella/qv_api_client/contract/call'
import { loopCalls } from '@quavella/qv_api_client/contract/catalogue'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import type { Loops } from '../catalogue/Loops.ts'
import type { StoredFiles } from '../content/StoredFiles.ts'
import { html } from '../pages/html.ts'
import { icon } from '../pages/parts.ts'
import { type PageParts, showing } from '../pages/showing.ts'
import type { AttemptLimit } from '../requests/AttemptLimit.ts'
import { refuse } from '../requests/read.ts'
import { isDiskFull } from '../requests/ServiceError.ts'
import type { SoundCache } from '../sound/SoundCache.ts'

interface LoopPageParts extends PageParts {
  readonly files: StoredFiles
  readonly loops: Loops
  readonly cache: SoundCache
  /** Loops of a user. */
  readonly added: AttemptLimit
}

const tags = [
  'beats',
  'drums',
  'bass',
  'piano',
  'guitar',
  'synth',
  'vocals',
  'sfx',
  'hip hop',
  'rnb',
  'pop',
  'rock',
  'edm',
] as const
const keys = MusicKey.values.filter(({ majMin }) => majMin !== 'fifth').map(({ shortName }) => shortName)

const largest = 20_000_000
/** Seconds. */
const longest = 60

const wholeNumber = (least: number, most: number) =>
  only(
    text,
    `a whole number from ${least} to ${most}`,
    (value) => /^\d{1,3}$/.test(value) && Number(value) >= least && Number(value) <= most,
  )

const show = showing<LoopPageParts>()

/** Loops that users add for themselves. */
export const loopPages = [
  show({
    path: '/home/creator/loops',
    show(view, { loops }) {
      const own = loops.view('user', view.request.user.id)
      return {
        title: 'Loops',
        body: html`
<h1 class="headline-large">Your loops</h1>
<p>They show in the studio’s loop browser, for you alone.</p>
<ul class="rows">${own.map(
          ([id, name, , key, tempo, beats, , , , ownTags]) => html`
<li><button class="play" type="button" data-theme-set="royalBlue" data-source="${pathTo(loopCalls.audio.path, { loopId: id, tempoAndChord: '0_' })}" data-title="${name}" aria-label="Play ${name}">${icon('play')}</button>
<span class="what"><span class="title-medium">${name}</span>
<span class="body-small">${[tempo ? `${tempo} bpm, ${beats} beats` : 'One-shot', key, ...ownTags].filter(Boolean).join(' · ')}</span></span></li>`,
        )}
</ul>
<section class="card"><h2 class="title-large">Add a loop</h2>
${view.form(
  html`
${view.labelled(
  { name: 'file', label: 'Audio file', hint: 'Up to a minute long.' },
  html`<input name="file" type="file" accept="audio/*" required>`,
)}
${view.field({ name: 'name', label: 'Name' })}
<div class="pair">
${view.field({ name: 'tempo', label: 'Tempo', type: 'number', value: '120', hint: 'Beats per minute; 0 for a single sound.' })}
${view.field({ name: 'beats', label: 'Beats', type: 'number', value: '8', hint: 'How many it lasts.' })}
</div>
${view.labelled(
  { name: 'key', label: 'Key' },
  html`<select name="key"><option value="">None</option>${keys.map((key) => html`<option>${key}</option>`)}</select>`,
)}
<fieldset class="choices"><legend class="title-medium">Tags</legend>
${tags.map((tag) => html`<label><input type="checkbox" name="${tag}"><span>${tag}</span></label>`)}
</fieldset>
<button class="button" data-theme-set="primary">Add loop</button>`,
  { hasFiles: true },
)}
</section>`,
      }
    },
    bodyLimit: largest,
    fields: {
      file,
      name: only(textUpTo(100), 'a name', (name) => name.trim() !== ''),
      tempo: wholeNumber(0, 300),
      beats: wholeNumber(1, 256),
      key: oneOf('', ...keys),
      ...Object.fromEntries(tags.map((tag) => [tag, optional(text)])),
    },
    async submit({ file, name, tempo, beats, key, ...chosen }, { user }, parts, { raw }) {
      const { files, loops, cache, added } = parts
      added.take(`${user.id}`)
      const id = files.createId()
      const source = files.path(id)
      await writeFile(source, file.stream(), { mode: 0o600, flush: true })
      // What can be played once can be fitted later.
      const check = { source, timeRatio: 1, frequencyRatio: 1, maxDuration: longest }
      await cache.get('stretch', check, raw).catch((error) => {
        if (isDiskFull(error)) throw error
        refuse({ file: [`This is no sound of up to ${longest} seconds.`] })
      })
      loops.add(user.id, {
        id,
        name: name.trim(),
        key,
        tempo: Number(tempo),
        beats: Number(beats),
        isOneShot: tempo === '0',
        tags: tags.filter((tag) => (chosen as Record<string, unknown>)[tag] !== undefined),
      })
      return '/home/creator/loops'
    },
  }),
]
