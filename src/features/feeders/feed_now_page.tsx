import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { useChangedEvents } from '../../domain/devices/use_changed_events'
import { useCurrentDevice } from '../../domain/devices/use_device'
import { FeedNowBloc } from '../../domain/feeders/feed_now_bloc'
import { feedProperties } from '../../domain/feeders/feeder_analytics'
import { feedingSecondsRange, lastFeedingSeconds, lastFeedingSpeed } from '../../domain/feeders/feeder_choices'
import { Feedback } from '../../kernel/feedback'
import { useInstance, useOnOpen } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import { FeedingSpeed } from '../../models/feeders/feeder_program'
import { useChoice } from '../../storage/choices'
import text from '../../theme/text.module.css'
import { ModeBanner } from '../../widgets/frames/mode_banner'
import { PageFrame } from '../../widgets/frames/page_frame'
import { useBackEvent } from '../../widgets/frames/use_back_event'
import { ChoiceRow } from '../../widgets/setting_rows/choice_row'
import { NumberRow } from '../../widgets/setting_rows/number_row'
import { Button } from '../../widgets/touch/button'
import { useReachableFeeder } from './calibration/use_reachable_feeder'
import styles from './feed_now_page.module.css'
import type { FeederArgs } from './feeders_routes'
import { feedersTexts as texts } from './feeders_texts'
import { feedingSpeedTexts } from './feeding_speed_texts'

/**
 * Lets the user start a feeding. The last duration and speed are preselected. The page closes at once, so `FeedNowBloc`
 * reports the result on whichever page is open then.
 */
export default function FeedNowPage({ argument: { camera }, close }: PageProps<FeederArgs>) {
  const feeder = useCurrentDevice(camera)
  const bloc = useInstance(FeedNowBloc)
  const feedback = useInstance(Feedback)
  const analytics = useInstance(AnalyticsUseCase)
  const [seconds, setSeconds] = useChoice(lastFeedingSeconds(feeder.id))
  const [speed, setSpeed] = useChoice(lastFeedingSpeed(feeder.id))
  const isJammed = useChangedEvents(feeder.id).includes('feederMotorJam')
  useReachableFeeder(feeder, 'feeding', close)
  const track = (event: string, chosen = speed) => analytics.track(event, feedProperties(feeder, seconds, chosen))
  useOnOpen(() => track('Feed Now'))

  useBackEvent(() => {
    const chosen = { ...feedProperties(feeder, seconds), speed: `FeedingSpeed.${speed}` }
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
        {...feedingSecondsRange}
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
