import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { useActiveStatusEvents } from '../../domain/devices/status_events/use_active_status_events'
import { useClosePageWithDevice, useUpToDateDevice } from '../../domain/devices/use_device'
import { FeedNowBloc } from '../../domain/feeders/feed_now_bloc'
import { getFeedNowAnalyticsProperties } from '../../domain/feeders/feeder_analytics'
import {
  defineFeedingDurationPreference,
  defineFeedingSpeedPreference,
  feedingDurationRangeSeconds,
} from '../../domain/feeders/feeder_choices'
import { Feedback } from '../../kernel/feedback'
import { useDependency, useOnPageOpen } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import { FeedingSpeed } from '../../models/feeders/feeder_program'
import { useStoredPreference } from '../../storage/preference_store'
import text from '../../theme/text.module.css'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../widgets/frames/page_frame'
import { useBackNavigationAnalytics } from '../../widgets/frames/use_back_navigation_analytics'
import { ChoiceRow } from '../../widgets/setting_rows/choice_row'
import { NumberRow } from '../../widgets/setting_rows/number_row'
import { Button } from '../../widgets/touch/button'
import { useEnsureFeederConnection } from './calibration/use_ensure_feeder_connection'
import styles from './feed_now_page.module.css'
import type { FeederPageArgs } from './feeders_routes'
import { feedersTexts as texts } from './feeders_texts'
import { feedingSpeedTexts } from './feeding_speed_texts'

/**
 * Lets the user start a feeding. The last duration and speed are preselected. The page closes at once, so `FeedNowBloc`
 * reports the result on whichever page is open then.
 */
export default function FeedNowPage({ argument: { camera }, close }: PageProps<FeederPageArgs>) {
  const feeder = useUpToDateDevice(camera)
  useClosePageWithDevice(feeder)
  const bloc = useDependency(FeedNowBloc)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const [seconds, setSeconds] = useStoredPreference(defineFeedingDurationPreference(feeder.id))
  const [speed, setSpeed] = useStoredPreference(defineFeedingSpeedPreference(feeder.id))
  const isJammed = useActiveStatusEvents(feeder.id).includes('feederMotorJam')
  useEnsureFeederConnection(feeder, 'feeding', close)
  const track = (event: string, chosen = speed) =>
    analytics.track(event, getFeedNowAnalyticsProperties(feeder, seconds, chosen))
  useOnPageOpen(() => track('Feed Now'))

  useBackNavigationAnalytics(() => {
    const chosen = { ...getFeedNowAnalyticsProperties(feeder, seconds), speed: `FeedingSpeed.${speed}` }
    analytics.track('Feed Now_Duration', chosen)
  })

  const feed = () =>
    feedback.runIfConnected(() => {
      track('Feed Now_Trigger_Success')
      void bloc.feedNow(feeder, seconds, speed)
      close()
    })
  const trackStep = (name: string, step: 'opened' | 'saved' | 'cancelled', chosen?: FeedingSpeed) =>
    track(`Feed Now_${name}${step === 'opened' ? '' : step === 'saved' ? '_Save' : '_cancel'}`, chosen)
  const warning = isJammed ? texts.motorJammed : feeder.feedLevel === 0 ? texts.hopperEmpty : undefined
  return (
    <PageFrame
      title={texts.feedNow}
      banner={<ModeBanner />}
      bottom={
        <Button look="filled" className={styles.feed} onClick={() => void feed()}>
          {texts.feedNow}
        </Button>
      }
    >
      <div className={styles.head}>
        <h2 className={text.titleLarge}>{feeder.name}</h2>
        {warning && <p className={`${styles.warning} ${text.bodyMedium}`}>{warning}</p>}
      </div>
      <NumberRow
        name={texts.feederDuration}
        description={texts.feederDurationDescription}
        value={seconds}
        {...feedingDurationRangeSeconds}
        unit={texts.seconds}
        longUnit={texts.secondsLong}
        onChange={async value => setSeconds(value)}
        onStep={step => trackStep('Duration', step)}
        testId="feed_now_duration"
      />
      <ChoiceRow
        name={texts.feederSpeed}
        description={texts.feederSpeedDescription}
        value={speed}
        options={FeedingSpeed.members}
        textOf={each => feedingSpeedTexts[each]}
        onChange={async value => setSpeed(value)}
        onStep={(step, saved) => trackStep('Speed', step, saved)}
        testId="feed_now_speed"
      />
    </PageFrame>
  )
}
