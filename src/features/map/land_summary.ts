import type { HuntingLandsStyleFactory, PublicLandsStyleFactory } from '../../map_sdk/factories/land_style_factory'
import type { PrivateLandsStyleFactory } from '../../map_sdk/factories/private_lands_style_factory'
import type { LandField, LandModel, PrivateLandsInfoModel } from '../../map_sdk/land_info'
import type { LocationCoordinates } from '../../models/location_coordinates'
import { areaText } from './objects/tool_sizes'
import { toolTexts as texts } from './objects/tool_texts'

/** Details of a piece of land, for its sheet. */
export interface LandSummary {
  readonly name: string
  /** Color on the map, which distinguishes overlapping pieces of land. */
  readonly color?: string | undefined
  readonly acres?: number | undefined
  readonly lines: readonly { readonly label: string; readonly value: string }[]
}

/** Returns the value to display. The service's own text has too many digits for fractions of an acre. */
function shownValue({ name, value, displayValue = '' }: LandField): string {
  return name === 'gis_acres' && typeof value === 'number' && !Number.isInteger(value) ? value.toFixed(3) : displayValue
}

const isFilled = ({ label, value }: { readonly label: string; readonly value: string }) => label !== '' && value !== ''

const summaryOf = ({ label, color, area, fields }: LandModel): LandSummary => ({
  name: label,
  color,
  acres: area,
  lines: fields.map(field => ({ label: field.label ?? '', value: shownValue(field) })).filter(isFilled),
})

const parcelOf = ({ owner, displayValues, area }: PrivateLandsInfoModel): LandSummary => ({
  name: owner,
  lines: [
    ...[...displayValues].map(([label, value]) => ({ label, value })).filter(isFilled),
    { label: texts.area, value: areaText(area) },
  ],
})

/** Functions that load the details of a point, one for each map style with land information. */
export const loadLandSummaries = {
  hunting: async (lands: HuntingLandsStyleFactory, point: LocationCoordinates): Promise<readonly LandSummary[]> =>
    (await lands.getInfo(point)).map(summaryOf),
  public: async (lands: PublicLandsStyleFactory, point: LocationCoordinates): Promise<readonly LandSummary[]> => {
    const found = await lands.getInfo(point)
    return found ? [summaryOf(found)] : []
  },
  private: async (lands: PrivateLandsStyleFactory, point: LocationCoordinates): Promise<readonly LandSummary[]> => {
    const found = await lands.getInfo(point)
    return found ? [parcelOf(found)] : []
  },
}
