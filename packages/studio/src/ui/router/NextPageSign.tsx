import { LoadIndicator } from '../controls/LoadIndicator.tsx'
import { useStream } from '../store/useStream.ts'
import styles from './NextPageSign.module.css'
import type { Router } from './Router.ts'

/** Says, over the page on screen, that the next one takes a moment. */
export function NextPageSign({ router }: { router: Router }) {
  const isComing = useStream(router.nextPage, (page) => page !== undefined)
  if (!isComing) return null
  return (
    <div className={styles.sign}>
      <LoadIndicator backgroundColor="transparent" />
    </div>
  )
}
