import { BehaviorSubject } from 'rxjs'
import type { CloudProvider } from '../../../cloud/cloud_provider'
import { getDeviceSettings } from '../../../cloud/operations/device_settings'
import { getCameraById } from '../../../cloud/operations/devices'
import { activateDevice, startOnboarding } from '../../../cloud/operations/onboarding'
import { AppLogger } from '../../../diagnostics/app_logger'
import type { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import type { SettingsChanges } from '../../../domain/devices/settings/settings_changes'
import type { BatteryType } from '../../../domain/devices/settings/settings_model'
import { Disposables } from '../../../kernel/disposables'
import { AppFailure } from '../../../kernel/failure'
import { Poller } from '../../../kernel/poller'
import type { Value } from '../../../kernel/state'
import type { ActivationModel } from '../../../models/camera/activation_model'
import type { CameraModel } from '../../../models/camera/camera_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import type { LifeCycle } from '../../../platform/life_cycle'
import { type ActivationProblem, type ActivationStep, isOtherCarrier, nextStep, problemOf } from './activation_step'
import { buildOnboardRequest } from './onboard_request'
import type { PreparedDevices } from './prepared_devices'

/**
 * How far a device has come. `cameraActivation`: its SIM works, and it waits for its user's hands. `cameraAddedToUser`: it
 * worked before anybody did anything.
 */
export type ActivationEvent =
  | 'currentStateCheck'
  | 'carrierActivation'
  | 'cameraActivation'
  | 'deviceBatterySetting'
  | 'cameraAwaiting'
  | 'complete'
  | 'cameraAddedToUser'
  | ActivationProblem

export interface ActivationState {
  readonly event: ActivationEvent
  /** It is ridden out. */
  readonly isLineLost: boolean
  /** What is on the device's card is deleted when it starts. */
  readonly erasesStorage: boolean
  /** Its user has it ready, and has agreed to that. */
  readonly isPrepared: boolean
  /** A feeder's user has told what it runs on, now or before. */
  readonly hasBattery: boolean
  /** It was awaited before, in vain. */
  readonly hasTimedOut: boolean
}

const everyMs = 5000
/** A cloud in trouble may have caught itself by the next look. */
const toleratedOutages = 3
/** Then the device is new to the cloud, or to this user. */
const withoutSettings = ['DeviceDoesNotExist', 'UserDoesNotHavePermissionToDevice']

/** What the cloud tells of a device's settings. */
interface Known {
  readonly hasSettings: boolean
  readonly hasBattery: boolean
  /** An earlier try has asked for it. */
  readonly isToBeErased: boolean
}
const nothingKnown: Known = { hasSettings: false, hasBattery: false, isToBeErased: false }

/** Looks at a device again and again, and each time does the one thing that it lacks, until it works. */
export class ActivationUseCase {
  readonly #state = new BehaviorSubject<ActivationState>({
    event: 'currentStateCheck',
    isLineLost: false,
    erasesStorage: false,
    isPrepared: false,
    hasBattery: false,
    hasTimedOut: false,
  })
  readonly #opened = new Disposables()
  readonly #poller = new Poller(everyMs, signal => this.#look(signal))
  #isLooking = false
  #hasActivated = false
  #hasStarted = false
  #outages = 0
  #known: Known | undefined
  #batteryType: BatteryType | undefined

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly cameras: Pick<CamerasBloc, 'refreshItem'>,
    private readonly settings: Pick<SettingsChanges, 'save'>,
    lifeCycle: Pick<LifeCycle, 'state'>,
    private readonly prepared: Pick<PreparedDevices, 'add' | 'has' | 'forget'>,
    private readonly device: ActivationModel,
  ) {
    this.#opened.add(this.#poller)
    // Browsers let a page in the background sleep.
    this.#opened.add(
      lifeCycle.state.subscribe(state => {
        if (state === 'resumed' && this.#poller.isRunning && !this.#isLooking) this.#lookNow()
      }),
    )
  }

  get state(): Value<ActivationState> {
    return this.#state
  }

  /** Also for another try: what is done by then isn't done again. */
  begin(): void {
    if (this.#poller.isRunning) return
    this.#hasActivated = false
    this.#hasStarted = false
    this.#outages = 0
    this.#known = undefined
    const isPrepared = this.prepared.has(this.device.physicalDeviceIdentifier)
    this.#change({ event: 'currentStateCheck', isPrepared })
    this.#lookNow()
  }

  /** The device is ready to be switched on, and what is on its card may be deleted. */
  prepare(): void {
    this.prepared.add(this.device.physicalDeviceIdentifier)
    this.#change({ isPrepared: true })
    this.#goOn()
  }

  chooseBattery(type: BatteryType): void {
    this.#batteryType = type
    this.#change({ hasBattery: true })
    this.#goOn()
  }

  dispose(): void {
    this.#opened.dispose()
  }

  /** What is being asked for now isn't asked for twice: the next look takes the user's answer along. */
  #goOn(): void {
    if (!this.#isLooking) this.#lookNow()
  }

  #lookNow(): void {
    this.#poller.dispose()
    this.#poller.start('now')
  }

  async #look(signal: AbortSignal): Promise<'again' | 'done'> {
    this.#isLooking = true
    try {
      const device = await this.cloud.send(getCameraById(this.device.physicalDeviceIdentifier), { signal })
      const isFirstLook = !this.#known
      this.#known ??= device ? await this.#readSettings(signal) : nothingKnown
      const isErased = this.#known.isToBeErased || !this.#keepsSettings
      const erasesStorage = isErased && deviceTypeOf(this.device.model) === 'camera'
      this.#change({ erasesStorage })
      if (isFirstLook) this.#takeUp(device?.lifecycleState)
      await this.#addBattery()
      const step = nextStep({
        wanted: this.device,
        device,
        hasActivated: this.#hasActivated,
        hasStarted: this.#hasStarted,
        battery: this.#known.hasBattery ? 'known' : this.#batteryType ? 'untold' : 'missing',
        mayStart: !erasesStorage || this.#state.value.isPrepared,
      })
      const end = await this.#take(step, device)
      // Not before: a cloud that tells of a device may fail each time that it is to do something with it.
      this.#outages = 0
      this.#change({ isLineLost: false })
      return end
    } catch (error) {
      return signal.aborted ? 'done' : this.#fail(AppFailure.from(error))
    } finally {
      this.#isLooking = false
    }
  }

  /** Whoever had it awaited had it ready. When that was in vain, another card may be in it by now, which nobody gave up. */
  #takeUp(state: CameraModel['lifecycleState'] | undefined): void {
    const hasTimedOut = state === 'timeoutOnboarding'
    const isReady = state === 'onboarding' || (hasTimedOut && !this.#state.value.erasesStorage)
    if (isReady) this.#change({ isPrepared: true })
    this.#change({ hasTimedOut, ...(this.#known?.hasBattery && { hasBattery: true }) })
  }

  /** Fails when it isn't clear: a device that works would lose its settings, and its card what is on it. */
  async #readSettings(signal: AbortSignal): Promise<Known> {
    try {
      const told = await this.cloud.send(getDeviceSettings(this.device.physicalDeviceIdentifier), { signal })
      if (!told) return nothingKnown
      const { status, values } = told
      return {
        hasSettings: values.size > 0,
        hasBattery: values.has('batteryType'),
        isToBeErased: status === 'pending' && String(values.get('sdFormatRequired')) === 'true',
      }
    } catch (error) {
      if (!withoutSettings.includes(AppFailure.from(error).code ?? '')) throw error
      return nothingKnown
    }
  }

  /** To settings that an earlier try has left, which the start doesn't touch. */
  async #addBattery(): Promise<void> {
    const batteryType = this.#batteryType
    if (!batteryType || !this.#known?.hasSettings || this.#known.hasBattery) return
    const { physicalDeviceIdentifier: id, deviceName: name, model } = this.device
    await this.settings.save({ id, name, model, firmware: undefined }, { batteryType })
    this.#known = { ...this.#known, hasBattery: true }
  }

  get #isSimChange(): boolean {
    return this.device.activationMode === 'simChange'
  }

  /** A device that only gets another SIM card stays as it is, whatever the cloud tells of its settings. */
  get #keepsSettings(): boolean {
    return this.#isSimChange || this.#known?.hasSettings === true
  }

  async #take(step: ActivationStep, device: CameraModel | undefined): Promise<'again' | 'done'> {
    const request = () =>
      buildOnboardRequest(this.device, {
        hasSettings: this.#keepsSettings,
        batteryType: this.#batteryType,
        mayErase: this.#state.value.isPrepared,
      })
    switch (step) {
      case 'activateCarrier':
        this.#change({ event: 'carrierActivation' })
        await this.cloud.send(activateDevice(this.device.category, request()))
        this.#hasActivated = true
        this.#refresh()
        return 'again'
      case 'awaitCarrier':
        // What somebody else has begun may be for the other card.
        this.#hasActivated ||= !isOtherCarrier(this.device, device)
        this.#change({ event: 'carrierActivation' })
        return 'again'
      case 'chooseBattery':
        this.#change({ event: 'deviceBatterySetting' })
        return 'done'
      case 'prepareDevice':
        this.#change({ event: 'cameraActivation' })
        return 'done'
      case 'startOnboarding':
        this.#change({ event: 'cameraActivation' })
        await this.cloud.send(startOnboarding(this.device.category, request()))
        this.#hasStarted = true
        this.#change({ event: 'cameraAwaiting' })
        // Otherwise the list may still show it as idle, and nothing would ask whether it has started.
        this.#refresh()
        return 'again'
      case 'awaitDevice':
        this.#hasStarted = true
        this.#change({ event: 'cameraAwaiting' })
        return 'again'
      case 'active': {
        this.prepared.forget(this.device.physicalDeviceIdentifier)
        const isNews = this.#hasStarted || this.device.activationMode.startsWith('onboardResume')
        this.#change({ event: isNews ? 'complete' : 'cameraAddedToUser' })
        this.#refresh()
        return 'done'
      }
      default:
        this.#change({ event: step })
        this.#refresh()
        return 'done'
    }
  }

  #fail(failure: AppFailure): 'again' | 'done' {
    const { kind, code } = failure
    if (kind === 'cancelled') return 'done'
    if (failure.isLineLost) {
      this.#change({ isLineLost: true })
      return 'again'
    }
    if (kind === 'outage' && ++this.#outages < toleratedOutages) return 'again'
    AppLogger.d(`Failed to activate ${code} ${failure}`)
    const problem = problemOf(code)
    // That the device is there already doesn't mean that it has its new SIM card.
    this.#change({ event: this.#isSimChange && problem === 'cameraAddedToUser' ? 'simActivationFailed' : problem })
    return 'done'
  }

  /** The list of devices shows how far it is, also when nobody looks at this page any more. */
  #refresh(): void {
    void this.cameras.refreshItem(this.device.physicalDeviceIdentifier)
  }

  #change(change: Partial<ActivationState>): void {
    if (!this.#opened.isClosed) this.#state.next({ ...this.#state.value, ...change })
  }
}
