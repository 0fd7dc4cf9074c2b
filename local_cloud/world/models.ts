/**
 * Describes device models by their code. `modelOf` looks up the name in a table, derives the
 * category, type name and firmware from name and code, and takes live view and panorama type from
 * fixed lists of codes. It throws for a code that the table lacks.
 */
export interface DeviceModel {
  readonly code: string
  /** The server's name for the kind of device. */
  readonly category: string
  /**
   * Combines name and code, such as "Ranger 4K [608]". The media filter searches it for "4K", so
   * renaming a model can change what counts as 4K.
   */
  readonly typeName: string
  readonly panorama?: 'Panoramic180' | 'Panoramic360'
  readonly hasLiveView: boolean
  readonly newestFirmware: string
}

const names: Readonly<Record<string, string>> = {
  '300': 'Scout',
  '301': 'Scout Dark',
  '308': 'Ranger',
  '309': 'Ranger Solar',
  '404': 'Scout Dark 4G',
  '408': 'Ranger Live',
  '409': 'Vista 360 Live',
  '420': 'Skyline Weather',
  '503': 'Ranger Solar Live',
  '508': 'Ranger Live 2',
  '509': 'Vista 360 Live 2',
  '524': 'Ranger Mini',
  '527': 'Bounty Feeder',
  '528': 'Vista 180',
  '540': 'Ranger Pro',
  '603': 'Sentry 4K',
  '608': 'Ranger 4K',
  '609': 'Vista 360 4K',
}

const with360 = new Set(['409', '509', '609'])
const withLiveView = new Set(['408', '409', '503', '508', '509', '540', '603', '608', '609'])

export function modelOf(code: string): DeviceModel {
  const name = names[code]
  if (!name) throw new Error(`The local cloud has no devices of model ${code}`)
  return {
    code,
    category: name.toUpperCase().replaceAll(' ', '-'),
    typeName: `${name} [${code}]`,
    hasLiveView: withLiveView.has(code),
    newestFirmware: `26115.${code}.131`,
    ...(with360.has(code) && { panorama: 'Panoramic360' }),
    ...(code === '528' && { panorama: 'Panoramic180' }),
  }
}

/**
 * Excludes the weather station (420) and the feeder (527).
 */
export const takesPictures = ({ code }: DeviceModel): boolean => code !== '420' && code !== '527'
