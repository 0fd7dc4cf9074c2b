import { CloudProvider } from '../../cloud/cloud_provider'
import { ConnectivityUseCase } from '../../cloud/connectivity_use_case'
import { type BugReport, sendBugReport } from '../../cloud/operations/bug_report'
import { AppLogger } from '../../diagnostics/app_logger'
import { LocalCamerasUseCase } from '../../domain/devices/local_cameras_use_case'
import { ProfileUseCase } from '../../domain/session/profile_use_case'
import { TokenStorageUseCase } from '../../domain/session/token_storage_use_case'
import { AppFailure } from '../../kernel/failure'
import type { Get } from '../../kernel/scope'
import { DeviceInfoManager } from '../../platform/device_info'
import { PackageInfo } from '../../platform/package_info'

/** `unclear`: it went out, and no answer came. It may have arrived. */
export type BugReportResult = 'success' | 'cancelled' | 'noInternet' | 'unclear' | 'unknown'

/** Larger logs are packed. */
const mostPlainBytes = 1_048_576

/** Sends what went wrong to the makers, with the newest log and what else helps them to find it. */
export class BugReportUseCase {
  static readonly make = (get: Get) => new BugReportUseCase(get)

  constructor(private readonly get: Get) {}

  /** Never fails. What can't be found out is left empty. */
  async sendReport(description: string, signal: AbortSignal): Promise<BugReportResult> {
    const couldLeave = this.get(ConnectivityUseCase).isOnline
    try {
      const [report, attachment] = await Promise.all([this.#describe(description), newestLog()])
      await this.get(CloudProvider).send(sendBugReport(report, attachment), { signal })
      AppLogger.d('Bug report sent successfully')
      return 'success'
    } catch (error) {
      const { kind, isLineLost, message } = AppFailure.from(error)
      if (kind === 'cancelled') {
        AppLogger.i(`Bug report request was cancelled: ${message}`)
        return 'cancelled'
      }
      AppLogger.e('Failed to send bug report', error)
      if (!isLineLost) return 'unknown'
      return couldLeave ? 'unclear' : 'noInternet'
    }
  }

  async #describe(description: string): Promise<BugReport> {
    const { device, system } = phoneOf(this.get(DeviceInfoManager), navigator.userAgent)
    const profile = await this.get(ProfileUseCase)
      .getProfile()
      .catch(error => {
        AppLogger.e('Error while receiving profile data', error)
        return undefined
      })
    const userId = await this.get(TokenStorageUseCase).getStoredUserId()
    const cameras = this.get(LocalCamerasUseCase).cameras.records.value ?? []
    const summary = [
      ...(userId === undefined ? [] : [String(userId)]),
      `cameras number: ${cameras.filter(({ isForeign }) => !isForeign).length}`,
      `cameras subscriptions: ${cameras.filter(({ hasSubscription }) => hasSubscription).length}`,
    ]
    return {
      app_name: 'Volmar',
      mobile_version: this.get(PackageInfo).version,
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

/** iPhones, Firefox and desktops tell of themselves only in a line that every browser has. */
export function phoneOf({ model, osVersion }: Pick<DeviceInfoManager, 'model' | 'osVersion'>, userAgent: string) {
  const told = /\(([^)]*)\)/.exec(userAgent)?.[1] ?? ''
  const isAndroid = osVersion !== '' && told.includes('Android')
  return { device: model || (told.split(';')[0] ?? ''), system: isAndroid ? `Android ${osVersion}` : told }
}

/** A report without a log is better than none. */
async function newestLog(): Promise<File | undefined> {
  try {
    const files = await AppLogger.logsStorage.getLogFiles()
    const newest = files.toSorted((one, other) => other.lastModified - one.lastModified)[0]
    return newest && (await packed(newest))
  } catch (error) {
    AppLogger.e('Failed while compressing log file', error)
    return undefined
  }
}

export async function packed(file: File): Promise<File> {
  // Older phones can't pack: then it takes a little longer.
  if (file.size <= mostPlainBytes || !('CompressionStream' in globalThis)) return file
  const zipped = file.stream().pipeThrough(new CompressionStream('gzip'))
  return new File([await new Response(zipped).blob()], `${file.name}.gz`, { type: 'application/gzip' })
}
