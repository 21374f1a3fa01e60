/*
 * A static notice without props or state: its words are written here in English rather than taken
 * from `t`, so they don't follow the app's language.
 */
import { TimelinePicture } from '../user/start/TimelinePicture.tsx'
import styles from './SetupPage.module.css'

/**
 * Needs no provider of its own: it calls no hook and reads no store.
 */
export function SetupPage() {
  return (
    <main className={styles.page}>
      <section className={styles.text}>
        <header className={styles.brand}>
          <img src={`${import.meta.env.BASE_URL}icons/icon.svg`} alt="" width="64" height="64" />
          Quavella Studio
        </header>
        <h1>The studio is being set up</h1>
        <p>
          This will be a place to record, play and mix music on your phone and tablet. There is nothing to
          play yet: for now, this page is all there is.
        </p>
      </section>
      <TimelinePicture />
    </main>
  )
}
