import { CameraFactory } from './factories/camera_factory'
import type { FeatureConfigModel, FeatureType } from './map_configuration'
import type { MapFactory } from './map_factory'
import type { MapView } from './map_view'

interface Kind {
  /** Those of a higher group are asked first about a tap. */
  readonly group: number
  readonly Factory: new (view: MapView, feature: FeatureConfigModel) => MapFactory
}

const kinds: Readonly<Partial<Record<FeatureType, Kind>>> = {
  cameras: { group: 5, Factory: CameraFactory },
}

/** One for each configured feature, in the order in which they are asked about taps. */
export function makeFactories(view: MapView, features: readonly FeatureConfigModel[]): readonly MapFactory[] {
  const isFirst = ({ type, name }: FeatureConfigModel, index: number) =>
    features.findIndex(other => other.type === type && other.name === name) === index
  const groupOf = ({ type }: FeatureConfigModel) => kinds[type]?.group ?? 0
  const orderOf = ({ properties }: FeatureConfigModel) => properties?.order ?? 1
  return features
    .filter(isFirst)
    .sort((a, b) => groupOf(b) - groupOf(a) || orderOf(b) - orderOf(a))
    .flatMap(feature => {
      const kind = kinds[feature.type]
      return kind ? [new kind.Factory(view, feature)] : []
    })
}
