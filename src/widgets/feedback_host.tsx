import { type ComponentType, useEffect, useState } from 'react'
import { reportFault } from '../kernel/faults'
import { Feedback } from '../kernel/feedback'
import { useInstance } from '../kernel/page_context'
import { useValue } from '../kernel/state'

const fetchAheadAfterMs = 3000

/**
 * Stands once above all pages. What it draws with loads when the first message comes, or when there is time, so that
 * "you're offline" can still be said when the phone is. When it didn't arrive, each further message tries again.
 */
export function FeedbackHost() {
  const feedback = useInstance(Feedback)
  const overlays = useValue(feedback.overlays)
  const message = useValue(feedback.message)
  const [FeedbackOverlay, setFeedbackOverlay] = useState<ComponentType>()
  const isLoaded = FeedbackOverlay !== undefined

  useEffect(() => {
    if (isLoaded) return
    const isNeeded = overlays.length > 0 || message !== undefined
    const load = () =>
      import('./feedback_overlay').then(
        loaded => setFeedbackOverlay(() => loaded.default),
        error => isNeeded && reportFault('messages can not be shown', error),
      )
    const timer = setTimeout(load, isNeeded ? 0 : fetchAheadAfterMs)
    return () => clearTimeout(timer)
  }, [isLoaded, overlays, message])

  return FeedbackOverlay && <FeedbackOverlay />
}
