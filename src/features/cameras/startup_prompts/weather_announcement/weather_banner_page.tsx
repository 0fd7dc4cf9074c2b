import { Layers, X } from 'lucide-react'
import { AnalyticsUseCase } from '../../../../diagnostics/analytics_use_case'
import type { CamerasPageCommandArg } from '../../../../domain/home/startup_prompt'
import { commonTexts } from '../../../../kernel/common_texts'
import { useDependency } from '../../../../kernel/page_context'
import type { PageProps } from '../../../../kernel/route'
import { getTestIdAttributes } from '../../../../kernel/test_attributes'
import text from '../../../../theme/text.module.css'
import { Icon } from '../../../../widgets/icons/icon'
import { Button, IconButton } from '../../../../widgets/touch/button'
import { RainyMapIllustration } from '../startup_prompt_illustrations'
import { mapWeatherFeatureAnnouncementTexts as texts } from './map_weather_announcement_texts'
import styles from './weather_banner_page.module.css'

/** Announces once that the map shows the weather. */
export default function WeatherBannerPage({ argument: from, close }: PageProps<CamerasPageCommandArg | undefined>) {
  const analytics = useDependency(AnalyticsUseCase)
  const leave = (action: 'Acknowledge' | 'Cancel') => {
    const place = from === 'fromLoginPage' ? 'Login' : 'Welcome Screen'
    if (from) analytics.track(`${place}_Important Update_${action}`)
    close()
  }
  return (
    <main className={styles.page} {...getTestIdAttributes('importantUpdate_screen')}>
      <div className={styles.content}>
        <RainyMapIllustration />
        <div className={styles.words}>
          <h1 className={text.headlineSmall}>{texts.weatherBannerTitle}</h1>
          <p className={text.bodyLarge}>{texts.weatherBannerMessage}</p>
          <p className={`${styles.way} ${text.bodyLarge}`}>
            <span className={styles.sign} role="img" aria-label={texts.layers}>
              <Icon of={Layers} />
            </span>
            {texts.weatherBannerWay}
          </p>
        </div>
      </div>
      <IconButton
        icon={X}
        className={styles.close}
        aria-label={commonTexts.actionClose}
        onClick={() => leave('Cancel')}
        {...getTestIdAttributes('importantUpdate_close_btn')}
      />
      <footer className={styles.bottom}>
        <Button look="filled" onClick={() => leave('Acknowledge')} {...getTestIdAttributes('weatherBanner-ack-button')}>
          {texts.actionAcknowledge}
        </Button>
      </footer>
    </main>
  )
}
