import { Router } from '../../kernel/router'
import { defineTexts } from '../../kernel/texts'
import type { HomeTab } from '../../widgets/frames/home_tab'
import { VovaririLogo } from '../../widgets/icons/assets/vovariri'
import { forecastRoute } from './forecast_routes'

const texts = defineTexts({ forecast: 'Forecast' })

export const homeTab: HomeTab = {
  place: 'forecast',
  path: forecastRoute.path,
  mark: 'deer_cast_tab',
  label: texts.forecast,
  icon: VovaririLogo,
  event: 'Vovariri',
  isOffered: flags => flags.isOn('vovaririForecast'),
  open: get => get(Router).navigate(forecastRoute),
}
