import { settings } from '../../../kernel/settings'

const number = /^[0-9]+$/
const link = new RegExp(
  `^https://(?:[a-z.-]+\\.)?${settings.deviceCodeHost.replaceAll('.', '\\.')}/onboarding\\?model=\\d+&(?:id|imei)=(\\d+)$`,
)

/** The device's number in what its code says: the number alone, or a link of the sister brand. Else it's no device's. */
export const imeiInCode = (text: string): string | undefined => (number.test(text) ? text : link.exec(text)?.[1])
