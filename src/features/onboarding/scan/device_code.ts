import { appBuildTimeSettings } from '../../../kernel/build_time_settings'

const imeiOnly = /^[0-9]+$/
const deviceLink = new RegExp(
  `^https://(?:[a-z.-]+\\.)?${appBuildTimeSettings.deviceCodeHost.replaceAll('.', '\\.')}/onboarding\\?model=\\d+&(?:id|imei)=(\\d+)$`,
)

/**
 * Returns the device's IMEI from its QR code. The code contains either only the IMEI, or a link to the website of our
 * sister brand with the IMEI in it. Undefined for other codes.
 */
export const extractImeiFromQrCode = (text: string): string | undefined =>
  imeiOnly.test(text) ? text : deviceLink.exec(text)?.[1]
