import { getSimInformation, getSimSupport } from '../../../cloud/api_calls/supported_sim_cards'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { AppLogger } from '../../../diagnostics/app_logger'
import { Gatekeeper } from '../../../diagnostics/feature_flags/gatekeeper'
import type { AnalyticsProperties } from '../../../diagnostics/product_analytics'
import { settingFactoryOf } from '../../../domain/devices/settings/setting_factory'
import { TokenStorageUseCase } from '../../../domain/session/token_storage_use_case'
import { AppConfig } from '../../../kernel/app_config'
import { AppFailure } from '../../../kernel/failure'
import { provideWhileSignedIn } from '../../../kernel/scope'
import type { ActivationModel } from '../../../models/camera/device_activation_model'
import { deviceKindName } from '../../../models/camera/device_kind'
import { modelFromCode } from '../../../models/camera/product_model_and_device_type'
import type { onboardingTexts } from '../onboarding_texts'

/** Why a device can't be added by its code or IMEI. */
export type ImeiCheckProblem = keyof typeof onboardingTexts.codeProblems

const problems: Readonly<Record<string, ImeiCheckProblem>> = {
  DeviceBelongsToUSRegion: 'deviceBelongsToUSRegion',
  DeviceBelongsToEURegion: 'deviceBelongsToEURegion',
  UnableToVerifyDevice: 'unableToVerifyDevice',
}

export function classifyImeiCheckError(error: unknown): ImeiCheckProblem {
  const { kind, status, code } = AppFailure.from(error)
  AppLogger.d(`Failed to validate imei ${code ?? 'error'} ${error}`)
  // A check that the user has canceled also counts as unanswered.
  if (kind === 'unreachable' || kind === 'timedOut' || kind === 'cancelled') return 'noAnswer'
  if (kind !== 'refused' || code === undefined) return 'cloudFailed'
  // These HTTP statuses mean that the server refuses the user's session or that there were too many requests. They say
  // nothing about the IMEI.
  const isAboutRequest = status === 401 || status === 403 || status === 429
  return problems[code] ?? (isAboutRequest ? 'cloudFailed' : 'invalidImei')
}

const typedEvent = 'Manual Device Onboarding - Next'

/** Whether to offer help from the support team. For temporary problems, trying again is enough. */
export const shouldSuggestContactingSupport = (problem: ImeiCheckProblem | undefined): boolean =>
  problem !== undefined && problem !== 'noAnswer' && problem !== 'cloudFailed'

/** Asks the server which device an IMEI belongs to. */
export class CheckImeiUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new CheckImeiUseCase(get(CloudProvider), get(Gatekeeper), get(TokenStorageUseCase), get(AnalyticsUseCase)),
  )

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly gatekeeper: Pick<Gatekeeper, 'isOn'>,
    private readonly session: Pick<TokenStorageUseCase, 'read'>,
    private readonly analytics: Pick<AnalyticsUseCase, 'track'>,
  ) {}

  async check(imei: string, isManualEntry: boolean): Promise<ActivationModel> {
    const getDeviceInfo = this.gatekeeper.isOn('newOnboardingFlow') ? getSimInformation : getSimSupport
    this.#reportTimed('camera_onboarding_initiated', { region: AppConfig.userRegion, IMEI: imei })
    const [{ type, isDualSim, simCards }, ownerEmail = ''] = await Promise.all([
      this.cloud.send(getDeviceInfo(imei)).catch(error => {
        const { code = 'error' } = AppFailure.from(error)
        if (isManualEntry) this.analytics.track(typedEvent, { Action: 'Failed' })
        else this.analytics.track('Device Onboarding_Scan QR_Failed', { 'Failure Reason': code })
        // The error `UnableToVerifyDevice` means that the user's server has also asked the server of the other
        // region. The analytics event for this error contains that other region.
        const otherRegion = AppConfig.userRegion === 'eu' ? 'us' : 'eu'
        const details = { region_called: otherRegion, error_type: code, IMEI: imei }
        if (code === 'UnableToVerifyDevice') this.#reportTimed('device_onboarding_failed_due_to_api_error', details)
        throw error
      }),
      this.session.read('email'),
    ])
    const model = modelFromCode(type.model)
    const details = { 'IMEI Number': imei, 'Device Type': deviceKindName(model), Action: 'Success' }
    this.analytics.track(isManualEntry ? typedEvent : 'Device Onboarding_Scan QR_Success', details)
    return {
      // For a model without a number, the server uses "null" in the identifier.
      physicalDeviceIdentifier: `${type.model ?? 'null'}_${imei}`,
      imei,
      model,
      category: type.category,
      ownerEmail,
      deviceName: initialName(type.deviceTypeName, settingFactoryOf(model).maxNameLength),
      activationType: isDualSim ? 'dual' : type.isAllInOneSim ? 'aio' : 'single',
      activationMode: 'onboard',
      simCards,
      isManualEntry,
    }
  }

  #reportTimed(event: string, properties: AnalyticsProperties): void {
    this.analytics.track(event, { ...properties, timestamp: new Date().toISOString() })
  }
}

/** The initial name of a device: "Ranger 4K" for the type "Ranger 4K [608]". */
const initialName = (typeName: string, maxLength: number): string =>
  typeName
    .replace(/\s*\[\d+\]$/, '')
    .slice(0, maxLength)
    .trim()
