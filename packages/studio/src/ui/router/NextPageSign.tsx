import { LoadIndicator } from '../controls/LoadIndicator.tsx'
import { useStream } from '../store/useStream.ts'
import styles from './NextPageSign.module.css'
import type { Router } from './Router.ts'

/** Says, over what is on screen, that the next page takes a moment. */
export const ComingSign = () => (
  <div className={styles.sign}>
    <LoadIndicator backgroundColor="transparent" />
  </div>
)

export function NextPageSign({ router }: { router: Router }) {
  const isComing = useStream(router.nextPage, (page) => page !== undefined)
  return isComing && <ComingSign />
}
