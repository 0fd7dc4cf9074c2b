import { type BugReport, sendBugReport } from '../../cloud/api_calls/bug_report'
import { CloudProvider } from '../../cloud/cloud_provider'
import { ConnectivityUseCase } from '../../cloud/connectivity_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { ProfileUseCase } from '../../domain/session/profile_use_case'
import { TokenStorageUseCase } from '../../domain/session/token_storage_use_case'
import { AppFailure } from '../../kernel/failure'
import type { DependencyGetter } from '../../kernel/scope'
import { AppNameAndVersion } from '../../platform/app_name_and_version'
import { DeviceInfoManager } from '../../platform/device_info'

/** The result of sending a report. `unclear` means that there was no response, but the report may have arrived. */
type BugReportResult = 'success' | 'cancelled' | 'noInternet' | 'unclear' | 'unknown'

/** Log files larger than this are compressed before they are sent. */
const maxUncompressedBytes = 1_048_576

const dependenciesOf = (get: DependencyGetter) => ({
  cloud: get(CloudProvider),
  connection: get(ConnectivityUseCase),
  profile: get(ProfileUseCase),
  tokens: get(TokenStorageUseCase),
  devices: get(LocalCamerasUseCase),
  phone: get(DeviceInfoManager),
  app: get(AppNameAndVersion),
})

/** Sends a bug report to the developers, with the latest log and details of the user and the phone. */
export class BugReportUseCase {
  static readonly make = (get: DependencyGetter) => new BugReportUseCase(dependenciesOf(get))

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {}

  /**
   * Sends the report. Never rejects: the result tells what went wrong. Leaves the user's details empty if they don't
   * load.
   */
  async sendReport(description: string, signal: AbortSignal): Promise<BugReportResult> {
    const wasOnline = this.services.connection.isOnline
    try {
      const [report, attachment] = await Promise.all([this.#describe(description), newestLog()])
      await this.services.cloud.send(sendBugReport(report, attachment), { signal })
      AppLogger.d('Bug report sent successfully')
      return 'success'
    } catch (error) {
      const { kind, isConnectionFailure, message } = AppFailure.from(error)
      if (kind === 'cancelled') {
        AppLogger.i(`Bug report request was cancelled: ${message}`)
        return 'cancelled'
      }
      AppLogger.e('Failed to send bug report', error)
      if (!isConnectionFailure) return 'unknown'
      return wasOnline ? 'unclear' : 'noInternet'
    }
  }

  async #describe(description: string): Promise<BugReport> {
    const { device, system } = getPhoneModelAndOs(this.services.phone, navigator.userAgent)
    const profile = await this.services.profile.getProfile().catch(error => {
      AppLogger.e('Error while receiving profile data', error)
      return undefined
    })
    const userId = await this.services.tokens.getStoredUserId()
    const cameras = this.services.devices.cameras.records.value ?? []
    const summary = [
      ...(userId === undefined ? [] : [String(userId)]),
      `cameras number: ${cameras.filter(({ isForeign }) => !isForeign).length}`,
      `cameras subscriptions: ${cameras.filter(({ hasSubscription }) => hasSubscription).length}`,
    ]
    return {
      app_name: 'Volmar',
      mobile_version: this.services.app.version,
      user_id: summary.join(', '),
      device,
      device_os: system,
      bug_description: description.trim(),
      first_name: profile?.name ?? '',
      second_name: profile?.lastName ?? '',
      user_email: profile?.email ?? '',
    }
  }
}

/**
 * Returns the names of the device and its operating system. On iPhones, in Firefox and on desktops, only the user agent
 * contains them.
 */
export function getPhoneModelAndOs(
  { model, osVersion }: Pick<DeviceInfoManager, 'model' | 'osVersion'>,
  userAgent: string,
) {
  const details = /\(([^)]*)\)/.exec(userAgent)?.[1] ?? ''
  const isAndroid = osVersion !== '' && details.includes('Android')
  return { device: model || (details.split(';')[0] ?? ''), system: isAndroid ? `Android ${osVersion}` : details }
}

/** Returns the latest log file. Undefined if it can't be read: a report without a log is better than none. */
async function newestLog(): Promise<File | undefined> {
  try {
    const files = await AppLogger.logsStorage.getLogFiles()
    const newest = files.toSorted((one, other) => other.lastModified - one.lastModified)[0]
    return newest && (await compressFileIfLarge(newest))
  } catch (error) {
    AppLogger.e('Failed while compressing log file', error)
    return undefined
  }
}

export async function compressFileIfLarge(file: File): Promise<File> {
  // Older browsers can't compress files, so they send the file as it is.
  if (file.size <= maxUncompressedBytes || !('CompressionStream' in globalThis)) return file
  const zipped = file.stream().pipeThrough(new CompressionStream('gzip'))
  return new File([await new Response(zipped).blob()], `${file.name}.gz`, { type: 'application/gzip' })
}
