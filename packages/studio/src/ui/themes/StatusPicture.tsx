import { TamaroSvgAsset } from './TamaroSvgAsset.tsx'

export type StatusPictureName =
  'empty-list' | 'empty-project' | 'load-failed' | 'no-connection' | 'push-primer' | 'unexpected-error'

interface Props {
  name: StatusPictureName
  /** In pixels; it stays clear down to 40. */
  size?: number
}

/** A piece of a timeline that shows what there is to say in place of content. */
export const StatusPicture = ({ name, size = 128 }: Props) => (
  <TamaroSvgAsset path={`assets/images/${name}.svg`} width={size} height={size} token="essentialPrimary" />
)
