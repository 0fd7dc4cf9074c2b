import type { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import type { Properties } from '../../diagnostics/product_analytics'
import { deviceKindName } from '../../models/camera/device_kind'
import type { EditLocationState } from './edit_location_bloc'
import type { MapStyle } from './map_layers'
import type { EditLocationArgumentsModel, SetupEditorStep } from './map_routes'
import { mapTexts as texts } from './map_texts'
import { reportedStyles } from './reported_styles'

type Step =
  | 'back'
  | 'next'
  | 'locate'
  | 'openLayers'
  | 'closeLayers'
  | 'useCompass'
  | 'useDial'
  | 'skipDirection'
  | 'discardDirection'
  | 'keepDirection'

const fromMap: Partial<Record<Step, string>> = {
  back: 'Map_Camera_Edit Location_Back',
  next: 'Map_Camera_Edit Location_Next',
  openLayers: 'Map_Camera_Edit Location_Map Layers',
  closeLayers: 'Map_Camera_Edit Location_Map Layers_Close',
}

const ofPlace: Partial<Record<Step, SetupEditorStep>> = {
  back: 'placeLeft',
  next: 'placeConfirmed',
  locate: 'placeLocated',
}
const ofDirection: Partial<Record<Step, SetupEditorStep>> = {
  back: 'directionLeft',
  useCompass: 'compassUsed',
  useDial: 'dialUsed',
  skipDirection: 'directionSkipped',
  discardDirection: 'directionDiscarded',
  keepDirection: 'directionKept',
}

/** In reports the editor's steps are called after the place from which it was opened. */
export class EditLocationReports {
  constructor(
    private readonly analytics: Pick<AnalyticsUseCase, 'track'>,
    private readonly argument: EditLocationArgumentsModel,
    private readonly stateOf: () => EditLocationState,
  ) {}

  opened(): void {
    if (this.argument.mode === 'editLocation') this.#send('Edit Device Location')
  }

  step(step: Step): void {
    const { mode } = this.argument
    if (mode === 'onBoard') this.#tellSetup((this.#isPlacing ? ofPlace : ofDirection)[step])
    else if (mode === 'editLocationAndDirection') this.#send(fromMap[step])
    else if (mode === 'editLocation' && step === 'locate') this.#send('Edit Device Location_GPS')
    else if (mode === 'editLocation' && step === 'back') this.#send('Edit Device Location_Back')
    else if (mode === 'editDirection' && step === 'back') this.#send('Edit Direction_Back')
  }

  styleChosen(style: MapStyle): void {
    const { mode } = this.argument
    const chosen = { 'Map Layer Selected': texts.mapLayer[style] }
    if (mode === 'onBoard') this.#tellSetup(this.#isPlacing ? 'placeLayerChosen' : 'directionLayerChosen', chosen)
    else if (mode === 'editLocationAndDirection')
      this.#send('Map_Camera_Edit Location_Map Layers_Change', { Base: reportedStyles[style] })
    else this.#send('Edit Device Location_Map Layer Change', chosen)
  }

  saved(isDone: boolean): void {
    const names = { editLocation: 'Edit Device Location_Confirm', editDirection: 'Edit Direction_Confirm' }
    const { mode } = this.argument
    const result = { Action: isDone ? 'Success' : 'Failed' }
    if (mode === 'editLocation' || mode === 'editDirection') this.#send(names[mode], result)
    else if (mode === 'onBoard' && !this.#isPlacing) this.#tellSetup('directionConfirmed', result)
  }

  get #isPlacing(): boolean {
    return this.stateOf() === 'editLocation'
  }

  #tellSetup(step: SetupEditorStep | undefined, more: Properties = {}): void {
    const compass = this.stateOf() === 'editDirectionMagnetometer' ? 'Live' : 'Manual'
    if (step) this.argument.onStep?.(step, { ...more, ...(!this.#isPlacing && { 'Compass Type': compass }) })
  }

  #send(name: string | undefined, more: Properties = {}): void {
    const { imei = '', deviceModel } = this.argument
    if (name) this.analytics.track(name, { ...more, 'IMEI Number': imei, 'Device Type': deviceKindName(deviceModel) })
  }
}
