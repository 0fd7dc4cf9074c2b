import type { MapPageButtonOrOverlay } from '../map_page_button_or_overlay'
import { CurrentWeatherIconWidget } from './current_weather_icon_widget'
import { MonthlySatelliteChipWidget } from './monthly_satellite_chip_widget'
import { MapPickerWidget } from './weather_overlay_time_picker'
import { WindButton } from './wind_button'

export const mapPageButtonsAndOverlays: readonly MapPageButtonOrOverlay[] = [
  { place: 'button', key: 'wind', Content: WindButton, staysInCompassMode: true },
  { place: 'over', key: 'weather here', Content: CurrentWeatherIconWidget },
  { place: 'foot', key: 'time of the weather', Content: MapPickerWidget },
  { place: 'foot', key: 'month', Content: MonthlySatelliteChipWidget },
]
