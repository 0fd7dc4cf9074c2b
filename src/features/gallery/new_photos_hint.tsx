import { type RefObject, useEffect, useState } from 'react'
import * as z from 'zod/mini'
import { BreadCrumbProvider, type EventsByDevice } from '../../domain/devices/bread_crumb_provider'
import { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { useInstance } from '../../kernel/page_context'
import { phoneChoice, useChoice } from '../../storage/choices'
import { LaterMarks } from '../../widgets/guidance/later_marks'
import { galleryTexts as texts } from './gallery_texts'

export const hasNewPhotos = (events: EventsByDevice): boolean =>
  [...events.values()].some(active => active.includes('newPhotos'))

const isKnownChoice = phoneChoice('is_coach_mark_shown', z.boolean(), false)

/** Tells once, when photos come in while the user is further down, that a tap on the open tab leads to them. */
export function NewPhotosHint({ control }: { readonly control: RefObject<HTMLElement | null> }) {
  const crumbs = useInstance(BreadCrumbProvider)
  const gallery = useInstance(GalleryBloc)
  const [isKnown, setIsKnown] = useChoice(isKnownChoice)
  const [isDue, setIsDue] = useState(false)
  useEffect(() => {
    if (isKnown) return
    const news = crumbs.eventsByDevice.subscribe(events => {
      const isFurtherDown = gallery.place !== undefined && gallery.indexOf(gallery.place.guid) > 0
      if (isFurtherDown && hasNewPhotos(events)) setIsDue(true)
    })
    return () => news.unsubscribe()
  }, [crumbs, gallery, isKnown])
  if (!isDue || isKnown) return null
  const marks = [{ control, title: texts.galleryNewMediaAvailable, text: texts.galleryTapToRefresh }]
  return <LaterMarks look="bubble" marks={marks} onEnd={() => setIsKnown(true)} />
}
