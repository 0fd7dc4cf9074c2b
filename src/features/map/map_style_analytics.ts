import type { MapStyle } from './map_layers'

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
