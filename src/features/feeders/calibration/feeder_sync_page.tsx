import { useEffect } from 'react'
import { useCurrentDevice } from '../../../domain/devices/use_device'
import { FeedNowUseCase } from '../../../domain/feeders/feed_now_use_case'
import { useInstance } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import type { SyncArgs } from '../feeders_routes'
import { calibrationTexts as texts } from './calibration_texts'
import { MeasuringView, StepPage } from './step_page'

/** Shows progress until the feeder accepts requests, then closes itself. */
export default function FeederSyncPage({ argument: { camera, purpose }, close }: PageProps<SyncArgs, boolean>) {
  const feeder = useCurrentDevice(camera)
  const feeding = useInstance(FeedNowUseCase)
  useEffect(() => {
    const stopWatching = feeding.watch()
    feeding.pollNow()
    return stopWatching
  }, [feeding])
  const isReady = feeder.onDemandState === 'onDemandEnabled'
  useEffect(() => {
    if (isReady) close(true)
  }, [isReady, close])
  return (
    <StepPage title={texts.sync.title} onHide={() => close(false)}>
      <MeasuringView words={texts.sync.waiting(feeder.name)} hint={texts.sync.meanwhile[purpose]} />
    </StepPage>
  )
}
