import type { HuntingLandsStyleFactory, PublicLandsStyleFactory } from '../../map_sdk/factories/land_style_factory'
import type { PrivateLandsStyleFactory } from '../../map_sdk/factories/private_lands_style_factory'
import type { LandField, LandModel, PrivateLandsInfoModel } from '../../map_sdk/land_info'
import type { LocationCoordinates } from '../../models/location_coordinates'
import { areaText } from './objects/tool_sizes'
import { toolTexts as texts } from './objects/tool_texts'

/** A piece of land as its sheet tells of it. */
export interface LandSummary {
  readonly name: string
  /** Of the map, where several lie over each other. */
  readonly color?: string | undefined
  readonly acres?: number | undefined
  readonly lines: readonly { readonly label: string; readonly value: string }[]
}

/** Whole acres come as a number with too many digits. */
function shownValue({ name, value, displayValue = '' }: LandField): string {
  return name === 'gis_acres' && typeof value === 'number' && !Number.isInteger(value) ? value.toFixed(3) : displayValue
}

const known = ({ label, value }: { readonly label: string; readonly value: string }) => label !== '' && value !== ''

const summaryOf = ({ label, color, area, fields }: LandModel): LandSummary => ({
  name: label,
  color,
  acres: area,
  lines: fields.map(field => ({ label: field.label ?? '', value: shownValue(field) })).filter(known),
})

const parcelOf = ({ owner, displayValues, area }: PrivateLandsInfoModel): LandSummary => ({
  name: owner,
  lines: [
    ...[...displayValues].map(([label, value]) => ({ label, value })).filter(known),
    { label: texts.area, value: areaText(area) },
  ],
})

/** How each of the land maps is asked what lies at a place. */
export const askLand = {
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
