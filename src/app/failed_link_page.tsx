import { Unlink } from 'lucide-react'
import type { PageProps } from '../kernel/route'
import { defineTexts } from '../kernel/texts'
import { PageFrame } from '../widgets/frames/page_frame'
import {
  createTryAgainAction,
  PlaceholderWidget,
  useIsOffline,
} from '../widgets/states/placeholders_and_shimmering_skeletons'
import { useRetryWhenOnline } from '../widgets/states/use_retry_when_online'

const texts = defineTexts({
  link: 'Link',
  failed: 'The link didn’t open',
  opensLater: 'It opens by itself when you have a signal.',
})

/**
 * Shown if a link can't be opened because the phone is offline. Opens the link when the connection is back, since the
 * user can't tap the notification with the link again.
 */
export default function FailedLinkPage({ argument: followAgain, close }: PageProps<() => void>) {
  const isOffline = useIsOffline()
  const retry = () => {
    close()
    followAgain()
  }
  useRetryWhenOnline(retry)
  return (
    <PageFrame title={texts.link}>
      <PlaceholderWidget
        title={texts.failed}
        message={isOffline ? texts.opensLater : undefined}
        image={Unlink}
        action={createTryAgainAction(retry)}
        ignoreConnectivity
      />
    </PageFrame>
  )
}
