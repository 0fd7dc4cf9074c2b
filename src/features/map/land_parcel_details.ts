import type { HuntingLandsStyleFactory, PublicLandsStyleFactory } from '../../map_sdk/drawing/land_style_factory'
import type { PrivateLandsStyleFactory } from '../../map_sdk/drawing/private_lands_style_factory'
import type { LandParcel, LandParcelAttribute, PrivateLandsInfoModel } from '../../map_sdk/land_info'
import type { LocationCoordinates } from '../../models/location_coordinates'
import { formatAreaInAcres } from './objects/map_shape_sizes'
import { mapShapeTexts as texts } from './objects/map_shape_texts'

export interface LandParcelDetails {
  readonly name: string
  /** Color on the map, which distinguishes overlapping pieces of land. */
  readonly color?: string | undefined
  readonly acres?: number | undefined
  readonly lines: readonly { readonly label: string; readonly value: string }[]
}

/** Returns the value to display. The service's own text has too many digits for fractions of an acre. */
function shownValue({ name, value, displayValue = '' }: LandParcelAttribute): string {
  return name === 'gis_acres' && typeof value === 'number' && !Number.isInteger(value) ? value.toFixed(3) : displayValue
}

const isFilled = ({ label, value }: { readonly label: string; readonly value: string }) => label !== '' && value !== ''

const summaryOf = ({ label, color, area, fields }: LandParcel): LandParcelDetails => ({
  name: label,
  color,
  acres: area,
  lines: fields.map(field => ({ label: field.label ?? '', value: shownValue(field) })).filter(isFilled),
})

const parcelOf = ({ owner, displayValues, area }: PrivateLandsInfoModel): LandParcelDetails => ({
  name: owner,
  lines: [
    ...[...displayValues].map(([label, value]) => ({ label, value })).filter(isFilled),
    { label: texts.area, value: formatAreaInAcres(area) },
  ],
})

/** Functions that load the details of a point, one for each map style with land information. */
export const landParcelDetailsLoaders = {
  hunting: async (lands: HuntingLandsStyleFactory, point: LocationCoordinates): Promise<readonly LandParcelDetails[]> =>
    (await lands.getInfo(point)).map(summaryOf),
  public: async (lands: PublicLandsStyleFactory, point: LocationCoordinates): Promise<readonly LandParcelDetails[]> => {
    const found = await lands.getInfo(point)
    return found ? [summaryOf(found)] : []
  },
  private: async (
    lands: PrivateLandsStyleFactory,
    point: LocationCoordinates,
  ): Promise<readonly LandParcelDetails[]> => {
    const found = await lands.getInfo(point)
    return found ? [parcelOf(found)] : []
  },
}
