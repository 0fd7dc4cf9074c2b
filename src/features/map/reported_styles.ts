import type { MapStyle } from './map_layers'

/** The name of a style in reports. */
export const reportedStyles: Readonly<Record<MapStyle, string>> = {
  satellite: 'Satellite',
  hybrid: 'Hybrid',
  light: 'Street',
  hunting: 'Hunting Lands',
  public: 'Public Lands',
  private: 'Private Lands',
  monthlySatellite: 'MonthlySatellite',
  lidar: 'Lidar',
}
