import type { MapStyle } from './map_layers'

/** Names of the map styles in analytics events. */
export const mapStyleAnalyticsNames: Readonly<Record<MapStyle, string>> = {
  satellite: 'Satellite',
  hybrid: 'Hybrid',
  light: 'Street',
  hunting: 'Hunting Lands',
  public: 'Public Lands',
  private: 'Private Lands',
  monthlySatellite: 'MonthlySatellite',
  lidar: 'Lidar',
}
