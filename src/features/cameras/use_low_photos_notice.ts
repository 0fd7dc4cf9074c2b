import { useEffect } from 'react'
import { LowPhotosUseCase } from '../../domain/devices/low_photos_use_case'
import { Feedback } from '../../kernel/feedback'
import { useInstance, useRouter } from '../../kernel/page_context'
import { photoLimitReachedRoute } from './cameras_routes'

/** Once after the home has opened, tells whoever looks at the list of cameras that run out of photos. */
export function useLowPhotosNotice(isListThere: boolean): void {
  const lowPhotos = useInstance(LowPhotosUseCase)
  const feedback = useInstance(Feedback)
  const router = useRouter()
  useEffect(() => {
    if (!isListThere) return
    let isInSight = true
    void lowPhotos.takeFirst().then(low => {
      // Who is busy by then hears of it the next time.
      if (low && isInSight && feedback.overlays.value.length === 0) void router.push(photoLimitReachedRoute, low)
    })
    return () => {
      isInSight = false
    }
  }, [isListThere, lowPhotos, feedback, router])
}
