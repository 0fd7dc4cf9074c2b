import { AppConfig } from '../../kernel/app_config'
import { settings } from '../../kernel/settings'
import { defineTexts } from '../../kernel/texts'
import { PageFrame } from '../../widgets/frames/page_frame'
import { useBackEvent } from '../../widgets/frames/use_back_event'
import { WebPageView } from '../../widgets/frames/web_page_view'

const texts = defineTexts({
  licenseTitle: 'Terms',
  licenseFailed: 'The terms didn’t load',
})

export default function LicensePage() {
  useBackEvent('Profile_Support_Terms_Back')
  // Before the first sign-in nobody knows the user's region, only where the phone is.
  const region = AppConfig.hostUrl === undefined ? AppConfig.phoneRegion : AppConfig.userRegion
  return (
    <PageFrame title={texts.licenseTitle} content="fills">
      <WebPageView url={settings.termsUrls[region]} title={texts.licenseTitle} failed={texts.licenseFailed} />
    </PageFrame>
  )
}
