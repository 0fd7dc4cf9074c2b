import { useEffect, useEffectEvent, useRef } from 'react'
import { createPortal } from 'react-dom'
import { type InAppMessage, InAppMessageBloc } from '../../domain/messages/in_app_message_bloc'
import { useDependency, useRouter } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { AppLifeCycle } from '../../platform/life_cycle'
import text from '../../theme/text.module.css'
import { addTouchDragListener } from '../../widgets/touch/touch_drag_listener'
import { homeLayoutRoute } from './home_layout_route'
import styles from './in_app_messages.module.css'

const displayMs = 5000
const minSwipePx = 24

/**
 * Shows in-app messages as a banner over the current page, once the home is open. The live region is always rendered,
 * since screen readers would miss the first message otherwise.
 */
export function InAppMessages() {
  const bloc = useDependency(InAppMessageBloc)
  const message = useObservableValue(bloc.message)
  const isHomeOpen = useObservableValue(useRouter().pages, ([lowest]) => lowest?.route === homeLayoutRoute)
  const isInFront = useObservableValue(useDependency(AppLifeCycle).state) === 'resumed'
  const shown = isHomeOpen ? message : undefined
  useEffect(() => {
    if (!shown || !isInFront) return
    const timer = setTimeout(() => bloc.clear(shown), displayMs)
    return () => clearTimeout(timer)
  }, [bloc, shown, isInFront])
  return createPortal(
    <div className={styles.place} aria-live="polite">
      {shown && <Banner message={shown} onSwiped={() => bloc.clear(shown)} />}
    </div>,
    document.body,
  )
}

interface BannerProps {
  readonly message: InAppMessage
  readonly onSwiped: () => void
}

function Banner({ message, onSwiped }: BannerProps) {
  const banner = useRef<HTMLDivElement>(null)
  const swiped = useEffectEvent(onSwiped)
  useEffect(() => {
    const element = banner.current
    if (!element) return
    let movedPx = 0
    return addTouchDragListener(element, {
      isMeant: (aside, along) => Math.abs(along) >= Math.abs(aside),
      onMove: (_, along) => {
        movedPx = along
        element.style.transform = `translateY(${along}px)`
      },
      onEnd: isDone => {
        if (isDone && Math.abs(movedPx) > minSwipePx) swiped()
        else element.style.transform = ''
      },
    })
  }, [])
  return (
    <div ref={banner} className={`${styles.banner} ${text.bodyMedium}`}>
      {message.text}
    </div>
  )
}
