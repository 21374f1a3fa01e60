import { funkAndNight } from './funkAndNight.ts'
import { gospelToDrill } from './gospelToDrill.ts'
import { hipHop } from './hipHop.ts'
import { jazzAndFolk } from './jazzAndFolk.ts'
import { rockAndClub } from './rockAndClub.ts'
import { soulAndPop } from './soulAndPop.ts'

/** By the names of their files. */
export const allLoops = {
  'hip-hop': hipHop,
  'soul-and-pop': soulAndPop,
  'rock-and-club': rockAndClub,
  'jazz-and-folk': jazzAndFolk,
  'funk-and-night': funkAndNight,
  'gospel-to-drill': gospelToDrill,
}
