import { hipHop } from './hipHop.ts'
import { rockAndClub } from './rockAndClub.ts'
import { soulAndPop } from './soulAndPop.ts'

/** By the names of their files. */
export const allLoops = { 'hip-hop': hipHop, 'soul-and-pop': soulAndPop, 'rock-and-club': rockAndClub }
