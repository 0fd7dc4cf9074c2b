import { appBuildTimeSettings } from '../../kernel/build_time_settings'
import { PageFrame } from '../../widgets/frames/page_frame'
import { useBackNavigationAnalytics } from '../../widgets/frames/use_back_navigation_analytics'
import { WebPageView } from '../../widgets/frames/web_page_view'
import { helpTexts as texts } from './help_texts'

export default function FaqPage() {
  useBackNavigationAnalytics('Profile_Support_FAQ_Back')
  return (
    <PageFrame title={texts.faqTitle} content="fills">
      <WebPageView url={appBuildTimeSettings.helpUrl} title={texts.faqTitle} failed={texts.faqFailed} />
    </PageFrame>
  )
}
