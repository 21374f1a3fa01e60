import { styleText } from 'node:util'
import { addFirstUser } from '@quavella/service/main/administer'
import { startForPhones } from '@quavella/service/main/startForPhones'
import { readSettings } from '@quavella/service/settings/Settings'
import { orExplain } from '@quavella/service/settings/SetupError'
import { renderUnicodeCompact } from 'uqr'
import { updateApp } from './build.ts'

/** Dark on light, whatever the colours of the terminal are: cameras read no other. */
const drawCode = (address: string) =>
  renderUnicodeCompact(address, { border: 2 })
    .split('\n')
    .map((line) => styleText(['whiteBright', 'bgBlack'], line))
    .join('\n')

const settings = await orExplain(() => readSettings(process.env))
await updateApp()
const { studio, beginning } = await startForPhones(settings)
const firstUser = await addFirstUser(settings)
console.log(
  [
    'Quavella Studio is ready for all devices in this network (Ctrl-C stops it).',
    `Point a phone’s camera at this code, or open ${beginning} on it:`,
    drawCode(beginning),
    `Phones that know the studio find it at ${studio}`,
    ...(firstUser ? [`${firstUser} (shown only this once).`] : []),
  ].join('\n'),
)
