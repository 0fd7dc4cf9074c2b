import type { MapStyle } from './map_layers'

const land = (ground: string, marks: string) =>
  `radial-gradient(circle at 28% 68%, ${marks} 0 22%, transparent 23%), linear-gradient(115deg, transparent 58%, ${marks} 59% 82%, transparent 83%), ${ground}`
const woods = 'linear-gradient(135deg, #33472a, #56643a 45%, #2b3d24)'
const roads =
  'linear-gradient(100deg, transparent 46%, #f4f1e8 47% 51%, transparent 52%), linear-gradient(10deg, transparent 56%, #f4f1e8 57% 60%, transparent 61%)'

/** CSS backgrounds that show what each map style looks like, without loading images. */
export const mapStylePreviewBackgrounds: Readonly<Record<MapStyle, string>> = {
  satellite: woods,
  hybrid: `${roads}, ${woods}`,
  light: `${roads.replaceAll('#f4f1e8', '#b9b4a6')}, #e9e5d8`,
  hunting: land(woods, 'rgb(255 140 40 / 55%)'),
  public: land(woods, 'rgb(90 190 90 / 60%)'),
  private: `repeating-linear-gradient(90deg, transparent 0 30px, #ffd36b 30px 32px), repeating-linear-gradient(0deg, transparent 0 22px, #ffd36b 22px 24px), ${woods}`,
  monthlySatellite: 'linear-gradient(90deg, #33472a 50%, #8a7a3e 50%)',
  lidar: 'repeating-radial-gradient(circle at 30% 80%, #c9c9c9 0 6px, #7d7d7d 12px, #aaa 18px)',
}
