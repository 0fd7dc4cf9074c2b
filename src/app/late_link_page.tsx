import { Unlink } from 'lucide-react'
import { commonTexts } from '../kernel/common_texts'
import type { PageProps } from '../kernel/route'
import { defineTexts } from '../kernel/texts'
import { PageFrame } from '../widgets/frames/page_frame'
import { PlaceholderWidget, tryAgain } from '../widgets/states/state_views'

const texts = defineTexts({ link: 'Link' })

/**
 * Stands where a link would have led. The notification that it came by has gone with the tap: so it's kept here, and opens
 * when the line is back.
 */
export default function LateLinkPage({ argument: followAgain, close }: PageProps<() => void>) {
  const retry = () => {
    close()
    followAgain()
  }
  return (
    <PageFrame title={texts.link}>
      <PlaceholderWidget title={commonTexts.linkFailedTitle} image={Unlink} action={tryAgain(retry)} />
    </PageFrame>
  )
}
