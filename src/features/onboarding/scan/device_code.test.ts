import { expect, test } from 'vitest'
import { appBuildTimeSettings } from '../../../kernel/build_time_settings'
import { extractImeiFromQrCode } from './device_code'

const site = `https://app.${appBuildTimeSettings.deviceCodeHost}`

test.each([
  ['860000000000101', '860000000000101'],
  [`${site}/onboarding?model=301&id=12`, '12'],
  [`${site}/onboarding?model=301&imei=34`, '34'],
  [`${site}/onboarding?model=301&id=12&x=1`, undefined],
  [`${site.replace('https', 'HTTPS')}/onboarding?model=301&id=12`, undefined],
  [`https://${appBuildTimeSettings.deviceCodeHost.replace('.', 'x')}/onboarding?model=301&id=12`, undefined],
  ['https://menu.example/table/12', undefined],
  ['', undefined],
])('finds the IMEI in the code %s: %s', (text, imei) => {
  expect(extractImeiFromQrCode(text)).toBe(imei)
})
