import type { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import type { AnalyticsProperties } from '../../diagnostics/product_analytics'
import { deviceKindName } from '../../models/camera/device_kind'
import type { EditLocationState } from './edit_location_bloc'
import type { MapStyle } from './map_layers'
import type { EditLocationArgumentsModel, LocationEditorUserAction, LocationSearchEventNameSuffix } from './map_routes'
import { mapStyleAnalyticsNames } from './map_style_analytics'
import { mapTexts as texts } from './map_texts'

type Step = 'back' | 'next' | 'locate' | 'openLayers' | 'closeLayers'

const mapEditorEvents: Partial<Record<Step, string>> = {
  back: 'Map_Camera_Edit Location_Back',
  next: 'Map_Camera_Edit Location_Next',
  openLayers: 'Map_Camera_Edit Location_Map Layers',
  closeLayers: 'Map_Camera_Edit Location_Map Layers_Close',
}

/** Whether the direction was set by hand or with the phone's compass. */
export const getCompassUsageAnalyticsProperty = (step: EditLocationState) => ({
  'Compass Type': step === 'editDirectionMagnetometer' ? 'Live' : 'Manual',
})

/** Sends the location editor's analytics events. Their names depend on where the editor was opened. */
export class EditLocationAnalytics {
  constructor(
    private readonly analytics: Pick<AnalyticsUseCase, 'track'>,
    private readonly argument: EditLocationArgumentsModel,
  ) {}

  opened(): void {
    if (this.argument.mode === 'editLocation') this.#send('Edit Device Location')
  }

  /**
   * Tells the page that opened the editor which step the user has taken. During a device's setup, that page sends its
   * own analytics events.
   */
  trackSetupStep(step: LocationEditorUserAction, properties?: AnalyticsProperties): void {
    this.argument.onStep?.(step, properties)
  }

  trackStep(step: Step): void {
    const { mode } = this.argument
    if (step === 'locate') this.trackSetupStep('locate')
    if (mode === 'editLocationAndDirection') this.#send(mapEditorEvents[step])
    else if (mode === 'editLocation' && step === 'locate') this.#send('Edit Device Location_GPS')
    else if (mode === 'editLocation' && step === 'back') this.#send('Edit Device Location_Back')
    else if (mode === 'editDirection' && step === 'back') this.#send('Edit Direction_Back')
  }

  /** Tracks that the user has focused the search field, cleared it, or found nothing. */
  search(step: LocationSearchEventNameSuffix): void {
    if (this.argument.onStep) this.trackSetupStep(`locationSearch${step}`)
    else this.#send(`Edit Device Location_Search${step}`)
  }

  styleChosen(style: MapStyle): void {
    const chosen = { 'Map Layer Selected': texts.mapLayer[style] }
    const { mode } = this.argument
    if (mode === 'onBoard') this.trackSetupStep('layerChosen', chosen)
    else if (mode === 'editLocationAndDirection')
      this.#send('Map_Camera_Edit Location_Map Layers_Change', { Base: mapStyleAnalyticsNames[style] })
    else this.#send('Edit Device Location_Map Layer Change', chosen)
  }

  /**
   * Tracks whether saving was successful. Sends different events during a device's setup and when the editor was opened
   * from the device's settings.
   */
  saved(isDone: boolean, step: EditLocationState): void {
    const outcome = { Action: isDone ? 'Success' : 'Failed' }
    if (step !== 'editLocation')
      this.trackSetupStep('directionConfirmed', { ...getCompassUsageAnalyticsProperty(step), ...outcome })
    const names = { editLocation: 'Edit Device Location_Confirm', editDirection: 'Edit Direction_Confirm' }
    const { mode } = this.argument
    if (mode === 'editLocation' || mode === 'editDirection') this.#send(names[mode], outcome)
  }

  #send(name: string | undefined, properties: AnalyticsProperties = {}): void {
    const { imei = '', deviceModel } = this.argument
    if (name)
      this.analytics.track(name, { ...properties, 'IMEI Number': imei, 'Device Type': deviceKindName(deviceModel) })
  }
}
