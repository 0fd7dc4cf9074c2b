import { type RefObject, useEffect, useState } from 'react'
import { combineLatest } from 'rxjs'
import * as z from 'zod/mini'
import {
  BreadCrumbProvider,
  type StatusEventsByDeviceId,
} from '../../domain/devices/status_events/bread_crumb_provider'
import { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { useDependency } from '../../kernel/page_context'
import { definePreferenceForAllUsers, useStoredPreference } from '../../storage/preference_store'
import { LazyCoachMarks } from '../../widgets/guidance/lazy_coach_marks'
import { galleryTexts as texts } from './gallery_texts'

export const hasNewPhotos = (events: StatusEventsByDeviceId): boolean =>
  [...events.values()].some(active => active.includes('newPhotos'))

const isHintShown = definePreferenceForAllUsers('is_coach_mark_shown', z.boolean(), false)

/**
 * Explains once that a tap on the open gallery tab leads to new photos. Appears when photos arrive while the user has
 * scrolled down, but not while they select photos: the list isn't reloaded then.
 */
export function NewPhotosHint({ control }: { readonly control: RefObject<HTMLElement | null> }) {
  const statusEvents = useDependency(BreadCrumbProvider)
  const gallery = useDependency(GalleryBloc)
  const [isShown, setIsShown] = useStoredPreference(isHintShown)
  const [isDue, setIsDue] = useState(false)
  useEffect(() => {
    if (isShown) return
    const changes = combineLatest([statusEvents.eventsByDevice.pipe(), gallery.selection.chosen.pipe()])
    const subscription = changes.subscribe(([events, chosen]) => {
      const isFurtherDown = gallery.scrollPosition !== undefined && gallery.indexOf(gallery.scrollPosition.guid) > 0
      if (chosen) setIsDue(false)
      else if (isFurtherDown && hasNewPhotos(events)) setIsDue(true)
    })
    return () => subscription.unsubscribe()
  }, [statusEvents, gallery, isShown])
  if (!isDue || isShown) return null
  const marks = [{ control, title: texts.galleryNewMediaAvailable, text: texts.galleryTapToRefresh }]
  return <LazyCoachMarks look="bubble" marks={marks} onEnd={() => setIsShown(true)} />
}
