import { useEffect } from 'react'
import { useClosePageWithDevice, useUpToDateDevice } from '../../../domain/devices/use_device'
import { FeedNowUseCase } from '../../../domain/feeders/feed_now_use_case'
import { useDependency } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import type { FeederConnectionProgressArgs } from '../feeders_routes'
import { feederCalibrationTexts as texts } from './calibration_texts'
import { FeederInstructionPageFrame, WaitingForFeederView } from './feeder_instruction_page_frame'

/** Shows progress until the feeder accepts requests, then closes itself. */
export default function FeederConnectionProgressPage({
  argument: { camera, purpose },
  close,
}: PageProps<FeederConnectionProgressArgs, boolean>) {
  const feeder = useUpToDateDevice(camera)
  useClosePageWithDevice(feeder)
  const feeding = useDependency(FeedNowUseCase)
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
    <FeederInstructionPageFrame title={texts.sync.title} onHide={() => close(false)}>
      <WaitingForFeederView words={texts.sync.waiting(feeder.name)} hint={texts.sync.meanwhile[purpose]} />
    </FeederInstructionPageFrame>
  )
}
