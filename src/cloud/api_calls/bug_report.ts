import { appBuildTimeSettings } from '../../kernel/build_time_settings'
import { defineApiCall, type ThirdPartyServerConfig } from '../api_call'

/** Fields in the order that the service expects. */
export interface BugReport {
  readonly app_name: string
  readonly mobile_version: string
  readonly user_id: string
  readonly device: string
  readonly device_os: string
  readonly bug_description: string
  readonly first_name: string
  readonly second_name: string
  readonly user_email: string
}

const host: ThirdPartyServerConfig = { baseUrl: () => appBuildTimeSettings.bugReportUrl }
/** Longer than the default timeout, since uploading the log takes a while on a slow connection. */
const idleTimeoutMs = 180_000

export function sendBugReport(report: BugReport, attachment: File | undefined) {
  const body = new FormData()
  for (const [name, value] of Object.entries(report)) body.append(name, value)
  if (attachment) body.append('attachments', attachment)
  return defineApiCall('POST', '', {
    host,
    headers: { 'x-api-key': appBuildTimeSettings.bugReportKey },
    body,
    idleTimeoutMs,
  })
}
