import * as z from 'zod/mini'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { Gatekeeper } from '../../../diagnostics/gatekeeper'
import { LowPhotosUseCase } from '../../../domain/devices/low_photos_use_case'
import type { Route } from '../../../kernel/route'
import { Router } from '../../../kernel/router'
import type { Get } from '../../../kernel/scope'
import { Choices, phoneChoice } from '../../../storage/choices'
import { type CamerasPageCommandArg, photoLimitReachedRoute, weatherBannerRoute } from '../cameras_routes'
import { RateAppBloc } from './rate_app_bloc'

/** Whether the news of the map's weather still have to be told. */
const weatherBanner = phoneChoice('weather_banner', z.boolean(), true)
/** The layers that they speak of, which outside the US not everybody has. */
const newLayers = ['map_radar_overlay', 'map_snow_accumulation_overlay', 'map_temperature_overlay']

/**
 * Finds out whether there is something to tell, and gives what opens it: that ends when the user has closed it. `from`
 * tells how the user came.
 */
export type EntryStep = (from?: CamerasPageCommandArg) => Promise<(() => Promise<unknown>) | undefined>

/** In the order in which the user meets them. */
export function entrySteps(get: Get): readonly EntryStep[] {
  const router = get(Router)
  const choices = get(Choices)
  const lowPhotos = get(LowPhotosUseCase)
  const rating = get(RateAppBloc)
  const analytics = get(AnalyticsUseCase)
  const gatekeeper = get(Gatekeeper)

  /** Its code comes first: nobody waits for a page that they haven't asked for. */
  const page = async <Argument>(route: Route<Argument>, argument: Argument) => {
    await route.load()
    return () => router.push(route as Route<unknown>, argument)
  }
  return [
    async () => {
      const low = await lowPhotos.next()
      return low && page(photoLimitReachedRoute, low)
    },
    async from => {
      const areLayersThere = newLayers.every(layer => gatekeeper.isRegionFeatureOn(layer))
      if (!choices.of(weatherBanner).value || !areLayersThere) return undefined
      const open = await page(weatherBannerRoute, from)
      return () => {
        choices.set(weatherBanner, false)
        analytics.track('Welcome Screen_Important Update')
        return open()
      }
    },
    () => rating.whenDue(),
  ]
}
