/*
 * Lets somebody choose a country by typing the start of its name. The countries are put through
 * localizeCountries first, and the combobox works on the result: it shows and filters by name,
 * while the code is what the form and the parent get. The choice itself is held by the parent, so
 * a picked country goes out through onChange and shows as chosen only once it comes back as
 * countryCode.
 */
import { Combobox } from '@base-ui/react/combobox'
import { Field } from '@base-ui/react/field'
import type { Country } from '@quavella/qv_api_client/contract/account'
import { useMemo } from 'react'
import { localizeCountries } from '../../../i18n/locale.ts'
import { t } from '../../../i18n/strings.ts'
import { TamaroIcon } from '../../../ui/themes/TamaroIcon.tsx'
import styles from './CountryPicker.module.css'

interface Props {
  /**
   * Best kept as the same array between renders, since a new one makes the items anew.
   */
  countries: readonly Country[]
  /** None is chosen when there is no such country. */
  countryCode: string
  /**
   * Gets the code of a picked country, never null: when the combobox reports that nothing is
   * chosen, the handler drops it and the parent keeps the code it had.
   */
  onChange: (countryCode: string) => void
}

/** Finds countries by how they begin. */
export function CountryPicker({ countries, countryCode, onChange }: Props) {
  // The chosen value is looked up in this same array, so it is one of the very objects the list
  // offers, and the combobox can tell which item to mark.
  const items = useMemo(() => localizeCountries(countries), [countries])
  // With English names, "ger" keeps Germany but drops Algeria, which only contains it. Focus
  // selects the old name, so that typing replaces it instead of adding to it.
  return (
    <Field.Root className={styles.field} name="country">
      <Field.Label className={styles.label}>{t.user.signup.country}</Field.Label>
      <Combobox.Root
        items={items}
        value={items.find(({ code }) => code === countryCode) ?? null}
        onValueChange={(country) => country && onChange(country.code)}
        itemToStringLabel={({ name }) => name}
        itemToStringValue={({ code }) => code}
        filter={({ name }, search) => name.toLowerCase().startsWith(search.toLowerCase())}
        autoHighlight
      >
        <Combobox.InputGroup className={styles.box}>
          <Combobox.Input
            className={styles.input}
            autoComplete="off"
            autoCorrect="off"
            spellCheck={false}
            enterKeyHint="done"
            onFocus={({ target }) => target.select()}
          />
          <Combobox.Icon className={styles.icon}>
            <TamaroIcon icon="chevronDown" width={16} />
          </Combobox.Icon>
        </Combobox.InputGroup>
        <Combobox.Portal>
          <Combobox.Positioner className={styles.positioner} sideOffset={4}>
            <Combobox.Popup className={styles.popup}>
              <Combobox.List className={styles.list}>
                {(country: Country) => (
                  <Combobox.Item key={country.code} className={styles.item} value={country}>
                    <span className={styles.name}>{country.name}</span>
                    <Combobox.ItemIndicator>
                      <TamaroIcon icon="ok" width={16} />
                    </Combobox.ItemIndicator>
                  </Combobox.Item>
                )}
              </Combobox.List>
            </Combobox.Popup>
          </Combobox.Positioner>
        </Combobox.Portal>
      </Combobox.Root>
    </Field.Root>
  )
}
