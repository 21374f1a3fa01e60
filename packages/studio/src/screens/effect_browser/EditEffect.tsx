/*
 * Draws the editor of one effect in a track's chain: its picture, a switch, a control for each
 * parameter and a button that removes it. Values are read from the entry at each render and none
 * are kept here, so a change goes out through `onParameter` and shows once a new `effect` comes
 * in.
 */
import type { ITempo } from '@quavella/qtime/ITempo'
import { t } from '../../i18n/strings.ts'
import { AsyncTextButton } from '../../ui/controls/AsyncTextButton.tsx'
import { Button } from '../../ui/controls/Button.tsx'
import { Switch } from '../../ui/controls/Switch.tsx'
import styles from './EffectBrowser.module.css'
import { EffectParameterControl, type OnParameter } from './EffectParameterControl.tsx'
import type { ShownEffect } from './offeredEffects.ts'
import { EffectPicture } from './pictures/EffectPicture.tsx'

interface Props {
  effect: ShownEffect
  tempo: ITempo
  onParameter: OnParameter
  onRemove: () => Promise<void>
  onClose: () => void
}

/** Their curves need more room than a phone has. */
const drawnEqualizers = new Set(['parametricequalizerfx', 'visualequalizerfx'])

/** Everything that one can set on an effect of the track. */
export function EditEffect({ effect, tempo, onParameter, onRemove, onClose }: Props) {
  // The entry is this one effect in the chain, the definition describes its kind. `entry.id` tells
  // it apart from others of the same kind, while `entry.name` picks the picture.
  const { entry, definition } = effect
  const lookup = (name: string) => entry.params.get(name)
  // Undefined if the effect has no such parameter, and then there is no switch. Otherwise 1 is on
  // and anything else is off.
  const isOn = lookup('on')
  // 'on' has the switch already, and a parameter that the entry lacks gets no control. For the
  // equalizers in `drawnEqualizers` a note takes the place of this list, but the switch and the
  // removal remain.
  const parameters = definition.params.filter(({ name }) => name !== 'on' && entry.params.has(name))
  return (
    <div className={styles.editor}>
      <div className={styles.stage}>
        <EffectPicture className={styles.stagePicture} effectId={entry.name} />
        <AsyncTextButton className={`${styles.close}`} minimumDuration={0} onPress={onClose}>
          {t.audioProducer.close}
        </AsyncTextButton>
      </div>
      <div className={styles.parameters}>
        <div className={styles.title}>
          <h2 className={styles.name}>{definition.name}</h2>
          {isOn !== undefined && (
            <Switch
              aria-label={definition.name}
              value={isOn === 1}
              onChange={(value) => onParameter('on', value ? 1 : 0, true)}
            />
          )}
        </div>
        {drawnEqualizers.has(entry.name) ? (
          <p className={styles.note}>{t.audioProducer.mobileParams}</p>
        ) : (
          parameters.map((parameter) => (
            <EffectParameterControl
              key={parameter.name}
              effectId={definition.id}
              parameter={parameter}
              value={lookup(parameter.name) ?? parameter.value}
              lookup={lookup}
              tempo={tempo}
              onChange={onParameter}
            />
          ))
        )}
        <Button icon="delete" data-testid={`remove-effect-${entry.id}`} onPress={onRemove}>
          {t.audioProducer.remove}
        </Button>
      </div>
    </div>
  )
}
