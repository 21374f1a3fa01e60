/*
 * Draws a sheet with a title, three shortcuts and two plain ways to close it, behind which a
 * handful of icons move. It holds no state: whether an invitation is offered and what each button
 * does come from the props. A shortcut first dismisses the sheet and then acts, whereas the link
 * at the bottom and the caret only dismiss it.
 */
import type { CSSProperties } from 'react'
import { t } from '../../i18n/strings.ts'
import { IconButton } from '../../ui/controls/IconButton.tsx'
import { IconTextButton } from '../../ui/controls/IconTextButton.tsx'
import { Pressable } from '../../ui/controls/Pressable.tsx'
import { useModalTitleId } from '../../ui/controls/useModalTitleId.ts'
import { TamaroIcon } from '../../ui/themes/TamaroIcon.tsx'
import type { TamaroIconName } from '../../ui/themes/TamaroIconName.ts'
import styles from './FirstSongCelebrationSheet.module.css'

interface Props {
  /** Otherwise drums are offered in place of an invitation. */
  canInvite: boolean
  /**
   * Reached only when canInvite is true, for otherwise its button isn't rendered.
   */
  onInvite: () => void
  /**
   * Reached only when canInvite is false, as its button takes the place of the invitation.
   */
  onAddDrums: () => void
  onAddSynth: () => void
  onRecordVocals: () => void
  /** Comes before each of the others. */
  onDismiss: () => void
}

/** Icons that fly out of the middle: where to, in halves of the sheet, how late, and how far they turn, in degrees. */
const floatingIcons: readonly (readonly [
  TamaroIconName,
  x: number,
  y: number,
  delay: number,
  turn: number,
])[] = [
  ['dice', -0.7, -0.45, 0, 10],
  ['equalizer', 0.75, -0.55, 0.02, -10],
  ['clock', -0.85, 0.25, 0.04, 20],
  ['instrumentDrums', 0, 0.55, 0.06, 0],
  ['instrumentPiano', 0.75, 0.4, 0.08, -20],
]

/** Congratulates on a first song, and offers what to do next. */
export function FirstSongCelebrationSheet({ canInvite, onDismiss, ...actions }: Props) {
  const titleId = useModalTitleId()
  // Builds one button of the row. The key ends up in its test id, so 'add-synth' gives
  // celebration-add-synth-button.
  const shortcut = (icon: TamaroIconName, text: string, key: string, onPress: () => void) => (
    <IconTextButton
      icon={icon}
      height={44}
      background={['var(--background-tinted-base)', 'var(--background-tinted-press)']}
      decoration={{ borderRadius: 8 }}
      data-testid={`celebration-${key}-button`}
      onPress={() => {
        // Dismissing comes first, so that the sheet is told to close before the action opens
        // something of its own.
        onDismiss()
        onPress()
      }}
    >
      {text}
    </IconTextButton>
  )
  // The numbers of each floating icon are handed to the stylesheet as custom properties, with the
  // turn given its unit here: 10 becomes 10deg. The icon's name is also its React key, so no icon
  // may occur twice in the list.
  return (
    <div className={styles.sheet}>
      <div className={styles.glow} />
      <div className={styles.icons}>
        {floatingIcons.map(([icon, x, y, delay, turn]) => (
          <span
            key={icon}
            style={{ '--x': x, '--y': y, '--delay': delay, '--turn': `${turn}deg` } as CSSProperties}
          >
            <TamaroIcon icon={icon} width={22} />
          </span>
        ))}
      </div>
      <div className={styles.content}>
        <h2 id={titleId} className={styles.title}>
          {t.studio.firstSongCelebrationTitle}
        </h2>
        <p className={styles.subtitle}>{t.studio.firstSongCelebrationSubtitle}</p>
        <div className={styles.buttons}>
          {canInvite
            ? shortcut('userAdd', t.studio.inviteCollaborator, 'invite', actions.onInvite)
            : shortcut('instrumentDrums', t.studio.addDrums, 'add-drums', actions.onAddDrums)}
          {shortcut('instrumentSynth', t.studio.addSynth, 'add-synth', actions.onAddSynth)}
          {shortcut('mic', t.studio.recordVocals, 'record-vocals', actions.onRecordVocals)}
        </div>
        <Pressable
          className={styles.explore}
          data-testid="celebration-explore-on-my-own-button"
          onPress={onDismiss}
        >
          {t.studio.exploreOnMyOwn}
        </Pressable>
      </div>
      <IconButton
        icon="chevronDown"
        aria-label={t.audioProducer.close}
        className={styles.caret}
        data-testid="celebration-dismiss-caret"
        onPress={onDismiss}
      />
    </div>
  )
}
