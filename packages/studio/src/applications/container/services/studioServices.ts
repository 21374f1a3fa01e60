import type { FactoriesOf } from '../Services.ts'

/** The open project, its sound and its screens. */
export interface StudioServices {
  StudioService: StudioService
}

/** Knows which project is open in the studio, if any. */
interface StudioService {
  projectId?: string | undefined
}

export const studioServices: FactoriesOf<StudioServices> = {
  StudioService: () => ({}),
}
