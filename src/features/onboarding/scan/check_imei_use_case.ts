import { CloudProvider } from '../../../cloud/cloud_provider'
import { getSimInformation, getSimSupport } from '../../../cloud/operations/onboarding'
import { AppLogger } from '../../../diagnostics/app_logger'
import { Gatekeeper } from '../../../diagnostics/gatekeeper'
import { settingFactoryOf } from '../../../domain/devices/settings/setting_factory'
import { TokenStorageUseCase } from '../../../domain/session/token_storage_use_case'
import { AppFailure } from '../../../kernel/failure'
import { inHome } from '../../../kernel/scope'
import type { ActivationModel } from '../../../models/camera/activation_model'
import { modelFromCode } from '../../../models/camera/camera_type'
import type { onboardingTexts } from '../onboarding_texts'

/** Why a number leads nowhere. The last two may be otherwise in a moment. */
export type CodeProblem = keyof typeof onboardingTexts.codeProblems

const problems: Readonly<Record<string, CodeProblem>> = {
  DeviceBelongsToUSRegion: 'deviceBelongsToUSRegion',
  DeviceBelongsToEURegion: 'deviceBelongsToEURegion',
  UnableToVerifyDevice: 'unableToVerifyDevice',
}

export function codeProblemOf(error: unknown): CodeProblem {
  const { kind, code = 'error' } = AppFailure.from(error)
  AppLogger.d(`Failed to validate imei ${code} ${error}`)
  if (kind === 'unreachable' || kind === 'timedOut') return 'noAnswer'
  if (kind === 'outage') return 'cloudFailed'
  return problems[code] ?? 'invalidImei'
}

/** Asks the cloud what device a number belongs to. */
export class CheckImeiUseCase {
  static readonly provided = inHome(
    get => new CheckImeiUseCase(get(CloudProvider), get(Gatekeeper), get(TokenStorageUseCase)),
  )

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly gatekeeper: Pick<Gatekeeper, 'isOn'>,
    private readonly session: Pick<TokenStorageUseCase, 'read'>,
  ) {}

  async check(imei: string, isManualEntry: boolean): Promise<ActivationModel> {
    const question = this.gatekeeper.isOn('newOnboardingFlow') ? getSimInformation : getSimSupport
    const [{ type, isDualSim, simCards }, ownerEmail = ''] = await Promise.all([
      this.cloud.send(question(imei)),
      this.session.read('email'),
    ])
    const model = modelFromCode(type.model)
    return {
      physicalDeviceIdentifier: `${type.model}_${imei}`,
      imei,
      model,
      category: type.category,
      ownerEmail,
      deviceName: firstName(type.deviceTypeName, settingFactoryOf(model).maxNameLength),
      activationType: isDualSim ? 'dual' : type.isAllInOneSim ? 'aio' : 'single',
      activationMode: 'onboard',
      simCards,
      isManualEntry,
    }
  }
}

/** "Ranger 4K [608]" is called "Ranger 4K" until its owner thinks of something better. */
const firstName = (typeName: string, maxLength: number): string =>
  typeName
    .replace(/\s*\[\d+\]$/, '')
    .slice(0, maxLength)
    .trim()
