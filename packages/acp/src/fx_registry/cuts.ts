import { formatterHz } from '@quavella/qparam/formatters'

/** Low and high cuts. Within a hundredth of the end where they let everything pass they are shown as off. */
export const lowCut = (value = 0) => ({
  displayName: 'Low Cut',
  max: 1500,
  value,
  formatter: (frequency: number) => (frequency / 1500 > 0.01 ? formatterHz(frequency) : 'OFF'),
})

export const highCut = (value = 20_000) => ({
  displayName: 'High Cut',
  min: 500,
  max: 20_000,
  value,
  formatter: (frequency: number) => ((frequency - 500) / 19_500 < 0.99 ? formatterHz(frequency) : 'OFF'),
})
