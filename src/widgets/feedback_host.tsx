import { lazy, Suspense, useEffect, useState } from 'react'
import { Feedback } from '../kernel/feedback'
import { useInstance } from '../kernel/page_context'
import { useValue } from '../kernel/state'

const loadOverlay = () => import('./feedback_overlay')
const FeedbackOverlay = lazy(loadOverlay)
const fetchAheadAfterMs = 3000

/** Stands once above all pages. What it draws with loads when the first message comes, or when there is time. */
export function FeedbackHost() {
  const feedback = useInstance(Feedback)
  const isQuiet = useValue(feedback.overlays, overlays => overlays.length === 0)
  const hasMessage = useValue(feedback.message, message => message !== undefined)
  const [wasNeeded, setWasNeeded] = useState(false)
  if (!wasNeeded && (!isQuiet || hasMessage)) setWasNeeded(true)
  useEffect(() => {
    // So that "you're offline" can still be said when the phone is.
    const timer = setTimeout(() => void loadOverlay().catch(() => {}), fetchAheadAfterMs)
    return () => clearTimeout(timer)
  }, [])
  return (
    wasNeeded && (
      <Suspense>
        <FeedbackOverlay />
      </Suspense>
    )
  )
}
