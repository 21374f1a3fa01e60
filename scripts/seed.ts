import { makeSeed } from '@quavella/service/seeding/makeSeed'

await makeSeed(process.argv.slice(2))
