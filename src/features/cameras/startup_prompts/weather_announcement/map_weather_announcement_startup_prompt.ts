import { filter, firstValueFrom } from 'rxjs'
import * as z from 'zod/mini'
import { AnalyticsUseCase } from '../../../../diagnostics/analytics_use_case'
import { Gatekeeper } from '../../../../diagnostics/feature_flags/gatekeeper'
import { LocalCamerasUseCase } from '../../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { preloadStartupPromptPage, type StartupPrompt } from '../../../../domain/home/startup_prompt'
import { definePreferenceForAllUsers, PreferenceStore } from '../../../../storage/preference_store'
import { mapWeatherFeatureAnnouncementRoute } from '../../cameras_routes'

/** Whether the page about the weather on the map still has to be shown. */
const weatherBanner = definePreferenceForAllUsers('weather_banner', z.boolean(), true)
/** The page describes these map layers. It is only shown if all of them are available in the user's region. */
const newLayers = ['map_radar_overlay', 'map_snow_accumulation_overlay', 'map_temperature_overlay']

export const startupPrompt: StartupPrompt = {
  place: 'news',
  async find(get, from) {
    const preferences = get(PreferenceStore)
    const gatekeeper = get(Gatekeeper)
    const areLayersThere = newLayers.every(layer => gatekeeper.isRegionFeatureOn(layer))
    if (!preferences.of(weatherBanner).value || !areLayersThere) return undefined
    // The page is about the weather at the user's cameras, so it's useless for users without cameras.
    const { records } = get(LocalCamerasUseCase).cameras
    const cameras = await firstValueFrom(records.pipe(filter(devices => devices !== undefined)), { defaultValue: [] })
    if (cameras.length === 0) return undefined
    const open = await preloadStartupPromptPage(get, mapWeatherFeatureAnnouncementRoute, from)
    return () => {
      preferences.set(weatherBanner, false)
      get(AnalyticsUseCase).track('Welcome Screen_Important Update')
      return open()
    }
  },
}
