import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { Feedback } from '../../kernel/feedback'
import { createLazyComponent } from '../../kernel/lazy_component'
import { Router } from '../../kernel/router'
import type { DependencyGetter } from '../../kernel/scope'
import { defineTexts } from '../../kernel/texts'
import type { TabBarItem } from '../../widgets/frames/tab_bar_item'
import { VovaririLogo } from '../../widgets/icons/assets/vovariri'
import { canDeviceHaveForecast } from './forecast_cameras'
import { deerMovementForecastRoute } from './forecast_routes'

const texts = defineTexts({ forecast: 'Forecast' })
const CameraRequiredDialog = createLazyComponent(() => import('./camera_required_dialog'))

export const tabBarItem: TabBarItem = {
  place: 'forecast',
  path: deerMovementForecastRoute.path,
  testId: 'deer_cast_tab',
  label: texts.forecast,
  icon: VovaririLogo,
  event: 'Vovariri',
  isOffered: flags => flags.isOn('vovaririForecast'),
  open(get) {
    const devices = get(LocalCamerasUseCase).cameras.records.value
    if (!devices || devices.some(canDeviceHaveForecast)) get(Router).navigate(deerMovementForecastRoute)
    else void showCameraRequiredDialog(get)
  },
}

async function showCameraRequiredDialog(get: DependencyGetter): Promise<void> {
  const answer = await get(Feedback).dialog(CameraRequiredDialog, undefined)
  get(AnalyticsUseCase).track(`Vovariri_Active Camera Required_${answer === 'read' ? 'Ok' : 'Back'}`)
}
