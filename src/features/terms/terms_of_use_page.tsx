import { AppConfig } from '../../kernel/app_config'
import { appBuildTimeSettings } from '../../kernel/build_time_settings'
import { defineTexts } from '../../kernel/texts'
import { PageFrame } from '../../widgets/frames/page_frame'
import { useBackNavigationAnalytics } from '../../widgets/frames/use_back_navigation_analytics'
import { WebPageView } from '../../widgets/frames/web_page_view'

const texts = defineTexts({
  licenseTitle: 'Terms',
  licenseFailed: 'The terms didn’t load',
})

export default function TermsOfUsePage() {
  useBackNavigationAnalytics('Profile_Support_Terms_Back')
  return (
    <PageFrame title={texts.licenseTitle} content="fills">
      <WebPageView
        url={appBuildTimeSettings.termsUrls[AppConfig.region]}
        title={texts.licenseTitle}
        failed={texts.licenseFailed}
      />
    </PageFrame>
  )
}
