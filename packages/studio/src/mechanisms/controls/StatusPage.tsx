import type { ReactNode } from 'react'
import { TamaroSvgAsset } from '../themes/TamaroSvgAsset.tsx'
import { ScrollingScaffold } from './ScrollingScaffold.tsx'
import styles from './StatusPage.module.css'

interface Props {
  title: string
  message: string
  /** Buttons. */
  children?: ReactNode
}

/** A full page in place of one that cannot be shown. */
export const StatusPage = ({ title, message, children }: Props) => (
  <ScrollingScaffold>
    <main className={styles.page}>
      <div />
      <div className={styles.text}>
        <TamaroSvgAsset
          path="assets/images/empty-project.svg"
          width={128}
          height={128}
          token="essentialPrimary"
        />
        <h1 className={styles.title}>{title}</h1>
        <p className={styles.message}>{message}</p>
      </div>
      <div className={styles.buttons}>{children}</div>
    </main>
  </ScrollingScaffold>
)
