import { makeSeed } from '@quavella/seeding/makeSeed'

await makeSeed(process.argv.slice(2))
