import { ContactInfo } from '../../../domain/session/contact_info'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { AppNameAndVersion } from '../../../platform/app_name_and_version'
import type { DeviceInfoManager } from '../../../platform/device_info'
import { encodeQueryParameters } from '../../../utils/text'

interface Sender {
  readonly accountId: number | undefined
  readonly app: AppNameAndVersion
  readonly phone: DeviceInfoManager
}

export function createSupportEmailUrl(
  { id, imei, simCards = [] }: AppCameraModel,
  { accountId, app, phone }: Sender,
): string {
  const lines = [
    '',
    'Hello Support!',
    '',
    'Please do not edit the following information:',
    'This will help to diagnose quickly',
    'Problems:',
    `Account ID: ${accountId ?? ''}`,
    `IMEI: ${imei}`,
    `ICCID: ${simCards.flatMap(({ iccid }) => iccid ?? []).join(', ')}`,
    `App Version: ${app.version}`,
    `Platform: ${phone.osVersion}`,
    `Device: ${phone.model}`,
  ]
  const query = encodeQueryParameters({ subject: `Issue with ${id}`, body: lines.map(line => line.trim()).join('\n') })
  return `${ContactInfo.mainEmailUri}?${query}`
}
