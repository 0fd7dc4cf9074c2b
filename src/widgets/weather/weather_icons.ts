import { MoonPhase } from '../../models/gallery/gallery_item_model'
import {
  Clear,
  Cloudy,
  Flurries,
  Hazy,
  Mcloudy,
  Pcloudy,
  Pcloudyr,
  Pcloudys,
  Rain,
  Sleet,
  Snow,
  Sunny,
  Tstorm,
} from '../icons/assets/weather'
import type { IconShape } from '../icons/icon'

const skies: Readonly<Record<string, IconShape>> = {
  clear: Clear,
  cloudy: Cloudy,
  flurries: Flurries,
  hazy: Hazy,
  mcloudy: Mcloudy,
  pcloudy: Pcloudy,
  pcloudyr: Pcloudyr,
  pcloudys: Pcloudys,
  rain: Rain,
  sleet: Sleet,
  snow: Snow,
  sunny: Sunny,
  tstorm: Tstorm,
}

/** By the file name that gateway and stations give, such as "mcloudy.png". */
export function weatherIconOf(name = ''): IconShape | undefined {
  const [sky = ''] = name.toLowerCase().split('.')
  return skies[sky]
}

/** From "Waxing Crescent" or "WaxingCrescent". */
export const moonPhaseOf = (text = ''): MoonPhase | undefined => MoonPhase.fromWire(text.replaceAll(' ', ''))
