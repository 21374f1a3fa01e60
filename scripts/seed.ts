/*
 * Measures the named instruments for `measure`, and otherwise hands makeSeed all the arguments.
 */
import { makeSeed } from '@quavella/seeding/makeSeed'
import { measureInstruments } from '@quavella/seeding/measureInstruments'

const [step, ...ids] = process.argv.slice(2)
if (step === 'measure') await measureInstruments(ids)
else await makeSeed(process.argv.slice(2))
