import { RoundIconButton, type RoundIconButtonProps } from '../../ui/controls/RoundIconButton.tsx'

/** What one does next with the row of a browser that is heard or in use. */
export const RowAction = (props: RoundIconButtonProps) => (
  <RoundIconButton
    data-theme-set="primary"
    themeSet="primary"
    decoration={{ borderRadius: 22 }}
    background={['var(--background-base)', 'var(--background-press)']}
    {...props}
  />
)
