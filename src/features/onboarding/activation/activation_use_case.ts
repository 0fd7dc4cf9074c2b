import { BehaviorSubject } from 'rxjs'
import { getDeviceSettings } from '../../../cloud/api_calls/device_settings'
import { getCameraById } from '../../../cloud/api_calls/devices'
import { activateDevice, startOnboarding } from '../../../cloud/api_calls/onboarding'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AppLogger } from '../../../diagnostics/app_logger'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { SettingsChangeQueue } from '../../../domain/devices/settings/settings_change_queue'
import type { BatteryType } from '../../../domain/devices/settings/settings_model'
import { DevicePlansStore } from '../../../domain/plans/device_plans'
import { DisposableResources } from '../../../kernel/disposables'
import { AppFailure } from '../../../kernel/failure'
import { Poller } from '../../../kernel/poller'
import type { DependencyGetter } from '../../../kernel/scope'
import type { ObservableValue } from '../../../kernel/state'
import type { CameraModel } from '../../../models/camera/camera_model'
import type { ActivationModel } from '../../../models/camera/device_activation_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import { AppLifeCycle } from '../../../platform/life_cycle'
import {
  type DeviceActivationProblem,
  type DeviceActivationStep,
  getActivationProblemByCode,
  getNextDeviceActivationStep,
  isWrongCarrierChosen,
} from './activation_step'
import { DevicesPreparedForActivationStore } from './devices_prepared_for_activation_store'
import { buildOnboardRequest } from './onboard_request'

/**
 * The progress of an activation.
 * - `cameraActivation`: the SIM card works, and the user has to prepare the device
 * - `cameraAddedToUser`: the device was working before this activation
 */
export type ActivationEvent =
  | 'currentStateCheck'
  | 'carrierActivation'
  | 'cameraActivation'
  | 'deviceBatterySetting'
  | 'cameraAwaiting'
  | 'complete'
  | 'cameraAddedToUser'
  | DeviceActivationProblem

export interface DeviceActivationProgress {
  readonly event: ActivationEvent
  /** Whether the connection is lost. The activation continues when it's back. */
  readonly isConnectionLost: boolean
  /** Whether the camera erases its memory card or internal storage when the user switches it on. */
  readonly erasesStorage: boolean
  /** Whether the user has confirmed the checklist and, if necessary, agreed to erasing the device's storage. */
  readonly isPrepared: boolean
  /** Whether the battery type of a feeder has been chosen, now or earlier. */
  readonly hasBattery: boolean
  /** Whether an earlier attempt has failed because the device didn't connect to the server in time. */
  readonly hasTimedOut: boolean
}

const pollIntervalMs = 5000
/**
 * The activation fails after this many server outages in a row. After a single outage, it continues, because the server
 * may work again at the next poll.
 */
const maxOutages = 3
/** Error codes which mean that a device has no settings yet, because it's new to the server or to this user. */
const noSettingsCodes = ['DeviceDoesNotExist', 'UserDoesNotHavePermissionToDevice']

/** What the server knows about a device's settings. */
interface SettingsInfo {
  readonly hasSettings: boolean
  readonly hasBattery: boolean
  /** Whether the camera was already told to erase its storage, in an earlier attempt to activate it. */
  readonly isToBeErased: boolean
}
const noSettings: SettingsInfo = { hasSettings: false, hasBattery: false, isToBeErased: false }

const dependenciesOf = (get: DependencyGetter) => ({
  cloud: get(CloudProvider),
  cameras: get(CamerasBloc),
  plans: get(DevicePlansStore),
  settings: get(SettingsChangeQueue),
  lifeCycle: get(AppLifeCycle),
  prepared: get(DevicesPreparedForActivationStore),
})

/** Activates a device: polls its state and performs the next step after each poll, until the device works. */
export class ActivationUseCase {
  static readonly make = (device: ActivationModel) => (get: DependencyGetter) =>
    new ActivationUseCase(dependenciesOf(get), device)

  readonly #state = new BehaviorSubject<DeviceActivationProgress>({
    event: 'currentStateCheck',
    isConnectionLost: false,
    erasesStorage: false,
    isPrepared: false,
    hasBattery: false,
    hasTimedOut: false,
  })
  readonly #disposables = new DisposableResources()
  readonly #poller = new Poller(pollIntervalMs, signal => this.#poll(signal))
  #isPolling = false
  #hasActivated = false
  #hasStarted = false
  #outages = 0
  #settingsInfo: SettingsInfo | undefined
  #batteryType: BatteryType | undefined

  constructor(
    private readonly services: ReturnType<typeof dependenciesOf>,
    private readonly device: ActivationModel,
  ) {
    this.#disposables.add(this.#poller)
    // Browsers suspend pages in the background, so poll as soon as the app is back.
    this.#disposables.add(
      services.lifeCycle.state.subscribe(state => {
        if (state === 'resumed' && this.#poller.isRunning) this.#pollNow()
      }),
    )
  }

  get state(): ObservableValue<DeviceActivationProgress> {
    return this.#state
  }

  /** Starts the activation, or tries again after a problem. Completed steps aren't repeated. */
  begin(): void {
    if (this.#poller.isRunning) return
    this.#hasActivated = false
    this.#hasStarted = false
    this.#outages = 0
    this.#settingsInfo = undefined
    const isPrepared = this.services.prepared.has(this.device.physicalDeviceIdentifier)
    this.#update({ event: 'currentStateCheck', isPrepared })
    this.#pollNow()
  }

  /** Confirms that the device is ready to be switched on, and that the user agrees to erase its storage. */
  confirmPreparation(): void {
    this.services.prepared.add(this.device.physicalDeviceIdentifier)
    this.#update({ isPrepared: true })
    this.#pollNow()
  }

  chooseBattery(type: BatteryType): void {
    this.#batteryType = type
    this.#update({ hasBattery: true })
    this.#pollNow()
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  /**
   * Polls immediately. While another poll is in progress, waits for the next regular poll instead, so that no request
   * is sent twice.
   */
  #pollNow(): void {
    if (this.#isPolling) return
    this.#poller.dispose()
    this.#poller.start('now')
  }

  async #poll(signal: AbortSignal): Promise<'again' | 'done'> {
    this.#isPolling = true
    try {
      const device = await this.services.cloud.send(getCameraById(this.device.physicalDeviceIdentifier), { signal })
      // If the device was removed from the account and is added again, it no longer has the plan that the phone knows.
      if (!device) this.services.plans.forget(this.device.physicalDeviceIdentifier)
      const isFirstPoll = !this.#settingsInfo
      this.#settingsInfo ??= device ? await this.#readSettings(signal) : noSettings
      const isErased = this.#settingsInfo.isToBeErased || !this.#keepsSettings
      const erasesStorage = isErased && deviceTypeOf(this.device.model) === 'camera'
      this.#update({ erasesStorage })
      if (isFirstPoll) this.#restoreProgress(device?.lifecycleState)
      await this.#addBattery()
      const step = getNextDeviceActivationStep({
        activation: this.device,
        device,
        hasActivated: this.#hasActivated,
        hasStarted: this.#hasStarted,
        battery: this.#settingsInfo.hasBattery ? 'known' : this.#batteryType ? 'untold' : 'missing',
        mayStart: !erasesStorage || this.#state.value.isPrepared,
      })
      const result = await this.#perform(step, device)
      // Only reset the number of outages after the whole step has succeeded. Loading the device isn't enough: the
      // server may answer this request, but fail each time the app asks it to change something.
      this.#outages = 0
      this.#update({ isConnectionLost: false })
      return result
    } catch (error) {
      return signal.aborted ? 'done' : this.#fail(AppFailure.from(error))
    } finally {
      this.#isPolling = false
    }
  }

  /**
   * Restores the progress of an earlier attempt. If the server is waiting for the device to connect, the user has
   * already prepared the device. If the server has stopped waiting, the camera may contain another memory card by
   * now. So the user has to agree again before the camera erases it.
   */
  #restoreProgress(state: CameraModel['lifecycleState'] | undefined): void {
    const hasTimedOut = state === 'timeoutOnboarding'
    const isReady = state === 'onboarding' || (hasTimedOut && !this.#state.value.erasesStorage)
    if (isReady) this.#update({ isPrepared: true })
    this.#update({ hasTimedOut, ...(this.#settingsInfo?.hasBattery && { hasBattery: true }) })
  }

  /**
   * Loads what the server knows about the device's settings. Rejects if this fails: wrongly assuming that there are
   * none could erase the storage of a working device.
   */
  async #readSettings(signal: AbortSignal): Promise<SettingsInfo> {
    try {
      const deviceSettings = await this.services.cloud.send(getDeviceSettings(this.device.physicalDeviceIdentifier), {
        signal,
      })
      if (!deviceSettings) return noSettings
      const { status, values } = deviceSettings
      return {
        hasSettings: values.size > 0,
        hasBattery: values.has('batteryType'),
        isToBeErased: status === 'pending' && String(values.get('sdFormatRequired')) === 'true',
      }
    } catch (error) {
      if (!noSettingsCodes.includes(AppFailure.from(error).code ?? '')) throw error
      return noSettings
    }
  }

  /**
   * Saves the battery type if the device has settings from an earlier attempt. In that case, the request that starts
   * the device contains no settings, so the battery type needs its own request.
   */
  async #addBattery(): Promise<void> {
    const batteryType = this.#batteryType
    if (!batteryType || !this.#settingsInfo?.hasSettings || this.#settingsInfo.hasBattery) return
    const { physicalDeviceIdentifier: id, deviceName: name, model } = this.device
    await this.services.settings.save({ id, name, model, firmware: undefined }, { batteryType })
    this.#settingsInfo = { ...this.#settingsInfo, hasBattery: true }
  }

  get #isSimChange(): boolean {
    return this.device.activationMode === 'simChange'
  }

  /** Whether the activation must not replace the device's settings. Always true if only the SIM card changes. */
  get #keepsSettings(): boolean {
    return this.#isSimChange || this.#settingsInfo?.hasSettings === true
  }

  async #perform(step: DeviceActivationStep, device: CameraModel | undefined): Promise<'again' | 'done'> {
    const request = () =>
      buildOnboardRequest(this.device, {
        hasSettings: this.#keepsSettings,
        batteryType: this.#batteryType,
        mayErase: this.#state.value.isPrepared,
      })
    switch (step) {
      case 'activateCarrier':
        this.#update({ event: 'carrierActivation' })
        await this.services.cloud.send(activateDevice(this.device.category, request()))
        this.#hasActivated = true
        this.#refresh()
        return 'again'
      case 'awaitCarrier':
        // The server is already activating a SIM card of this device. If the user has chosen the device's other SIM
        // card, it still has to be activated afterwards.
        this.#hasActivated ||= !isWrongCarrierChosen(this.device, device)
        this.#update({ event: 'carrierActivation' })
        return 'again'
      case 'chooseBattery':
        this.#update({ event: 'deviceBatterySetting' })
        return 'done'
      case 'prepareDevice':
        this.#update({ event: 'cameraActivation' })
        return 'done'
      case 'startOnboarding':
        this.#update({ event: 'cameraActivation' })
        await this.services.cloud.send(startOnboarding(this.device.category, request()))
        this.#hasStarted = true
        this.#update({ event: 'cameraAwaiting' })
        // Reload the device in the list of cameras. Otherwise, the app wouldn't know that the device is being
        // activated, and wouldn't poll its state.
        this.#refresh()
        return 'again'
      case 'awaitDevice':
        this.#hasStarted = true
        this.#update({ event: 'cameraAwaiting' })
        return 'again'
      case 'active': {
        this.services.prepared.forget(this.device.physicalDeviceIdentifier)
        const wasActivatedNow = this.#hasStarted || this.device.activationMode.startsWith('onboardResume')
        this.#update({ event: wasActivatedNow ? 'complete' : 'cameraAddedToUser' })
        this.#refresh()
        return 'done'
      }
      case 'cameraAddedToAnotherUser':
        // Don't load the device into the user's list, where it may not belong.
        this.#update({ event: step })
        return 'done'
      default:
        this.#update({ event: step })
        this.#refresh()
        return 'done'
    }
  }

  #fail(failure: AppFailure): 'again' | 'done' {
    const { kind, code } = failure
    if (kind === 'cancelled') return 'done'
    if (failure.isConnectionFailure) {
      this.#update({ isConnectionLost: true })
      return 'again'
    }
    if (kind === 'outage' && ++this.#outages < maxOutages) return 'again'
    AppLogger.d(`Failed to activate ${code} ${failure}`)
    const problem = getActivationProblemByCode(code)
    // When the user only changes the SIM card, the device has been added before. So the error "already added" means
    // that the SIM card couldn't be changed.
    this.#update({ event: this.#isSimChange && problem === 'cameraAddedToUser' ? 'simActivationFailed' : problem })
    return 'done'
  }

  /** Reloads the device in the list of cameras, where the user sees the progress after closing this page. */
  #refresh(): void {
    void this.services.cameras.refreshItem(this.device.physicalDeviceIdentifier)
  }

  #update(change: Partial<DeviceActivationProgress>): void {
    if (!this.#disposables.isClosed) this.#state.next({ ...this.#state.value, ...change })
  }
}
