import { lazy, type RefObject, Suspense } from 'react'
import * as z from 'zod/mini'
import { BreadCrumbProvider, type EventsByDevice } from '../../domain/devices/bread_crumb_provider'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import { phoneChoice, useChoice } from '../../storage/choices'
import { galleryTexts as texts } from './gallery_texts'

const CoachMarks = lazy(() =>
  import('../../widgets/guidance/coach_marks').then(module => ({ default: module.CoachMarks })),
)

export const hasNewPhotos = (events: EventsByDevice): boolean =>
  [...events.values()].some(active => active.includes('newPhotos'))

const isKnownChoice = phoneChoice('is_coach_mark_shown', z.boolean(), false)

/** Tells once that a tap on the open tab brings the photos that have come meanwhile. */
export function NewPhotosHint({ control }: { readonly control: RefObject<HTMLElement | null> }) {
  const hasNew = useValue(useInstance(BreadCrumbProvider).eventsByDevice, hasNewPhotos)
  const [isKnown, setIsKnown] = useChoice(isKnownChoice)
  const marks = [{ control, title: texts.galleryNewMediaAvailable, text: texts.galleryTapToRefresh }]
  if (!hasNew || isKnown) return null
  return (
    <Suspense>
      <CoachMarks look="bubble" marks={marks} onEnd={() => setIsKnown(true)} />
    </Suspense>
  )
}
