/*
 * Shows a birth date as a button and lets the user change it in the browser's date picker. The
 * button opens the picker of a hidden date input, whose changes go to the owner; the new date
 * appears once the owner passes it back in.
 */
import { useId, useRef } from 'react'
import { localizeDate } from '../../../i18n/locale.ts'
import { t } from '../../../i18n/strings.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { TamaroIcon } from '../../../ui/themes/TamaroIcon.tsx'
import styles from './BirthDateButton.module.css'

interface Props {
  /** yyyy-MM-dd, here and there. */
  birthDate: string
  /**
   * Is not called with an empty string: a date that was cleared in the picker is dropped, and the
   * old one stays.
   */
  onChange: (birthDate: string) => void
}

/** The day that it is here, whatever day it is in Greenwich. */
function today(): string {
  const now = new Date()
  // `toISOString` writes the time in UTC, so the time is first moved by the offset. At 00:30 on 5
  // May, two hours ahead of UTC, it is still 4 May there; the offset is -120 minutes, subtracting
  // it adds two hours, and the first ten characters give 5 May.
  return new Date(now.getTime() - now.getTimezoneOffset() * 60_000).toISOString().slice(0, 10)
}

/** Opens the device's own date picker. */
export function BirthDateButton({ birthDate, onChange }: Props) {
  const input = useRef<HTMLInputElement>(null)
  // Together they name the button, so that a screen reader reads the label and then the date.
  const [labelId, dateId] = [useId(), useId()]
  // The date is parsed with "T00:00" to mean midnight here. Without a time it would mean midnight
  // UTC, which is the day before anywhere west of Greenwich. The input is out of the tab order and
  // hidden from screen readers, since the button stands for it.
  return (
    <div className={styles.field}>
      <span id={labelId} className={styles.label}>
        {t.user.signup.dateOfBirth}
      </span>
      <Button
        aria-labelledby={`${labelId} ${dateId}`}
        style={{ justifyContent: 'space-between', width: '100%', height: 48, padding: 12 }}
        minimumDuration={0}
        onPress={() => input.current?.showPicker()}
      >
        <span id={dateId} className={styles.date}>
          {localizeDate(new Date(`${birthDate}T00:00`))}
        </span>
        <TamaroIcon icon="calendar" width={16} />
      </Button>
      <input
        ref={input}
        className={styles.input}
        type="date"
        tabIndex={-1}
        aria-hidden="true"
        min="1900-01-01"
        max={today()}
        value={birthDate}
        // The device's picker can also take the date away.
        onChange={({ target }) => target.value && onChange(target.value)}
      />
    </div>
  )
}
