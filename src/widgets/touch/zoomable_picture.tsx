import { type ReactNode, useEffect, useRef } from 'react'
import { doubleTapMs, doubleTapReach } from './gestures'
import type { TouchPoint } from './zoom'
import styles from './zoomable_picture.module.css'

const maxScale = 4

interface ZoomablePictureProps {
  readonly className?: string | undefined
  /** A component that shows an image with `object-fit: contain`. */
  readonly children: ReactNode
}

/**
 * Lets the user enlarge a picture with two fingers or a double tap. The browser scrolls the enlarged picture. At its
 * edge, a swipe scrolls the surrounding element, for example to the next picture. Components that don't leave the
 * scrolling to the browser, such as the viewer for photos and videos, use the calculations in `zoom.ts` instead.
 */
export function ZoomablePicture({ className = '', children }: ZoomablePictureProps) {
  const frame = useRef<HTMLDivElement>(null)
  useEffect(() => (frame.current ? addZoomGestures(frame.current) : undefined), [])
  return (
    <div ref={frame} className={`${styles.frame} ${className}`}>
      {children}
    </div>
  )
}

/** Returns a function that stops listening. */
function addZoomGestures(frame: HTMLElement): () => void {
  let scale = 1
  /**
   * The distance between two fingers and the scale at the start of a pinch, and the point of the picture between them.
   */
  let pinch: { readonly spread: number; readonly scale: number; readonly held: TouchPoint } | undefined
  let lastTap: PointerEvent | undefined

  const toFramePoint = ({ clientX, clientY }: { readonly clientX: number; readonly clientY: number }): TouchPoint => {
    const { left, top } = frame.getBoundingClientRect()
    return { x: clientX - left, y: clientY - top }
  }
  /** Returns which point of the picture is there, as its distance from the center of the picture at its normal size. */
  const getPicturePoint = ({ x, y }: TouchPoint): TouchPoint => ({
    x: (frame.scrollLeft + x - frame.scrollWidth / 2) / scale,
    y: (frame.scrollTop + y - frame.scrollHeight / 2) / scale,
  })
  /** Changes the size of the picture, and scrolls so that a point of the picture is at a point of the frame. */
  const zoomTo = (newScale: number, held: TouchPoint, at: TouchPoint) => {
    const image = frame.querySelector('img')
    if (!image?.naturalWidth) return
    scale = Math.min(Math.max(newScale, 1), maxScale)
    frame.toggleAttribute('data-enlarged', scale > 1)
    frame.style.setProperty('--ratio', String(image.naturalWidth / image.naturalHeight))
    frame.style.setProperty('--scale', String(scale))
    frame.scrollTo(frame.scrollWidth / 2 + held.x * scale - at.x, frame.scrollHeight / 2 + held.y * scale - at.y)
  }
  const onTouch = (event: TouchEvent) => {
    // A finger that rests on the title bar isn't part of the gesture.
    const [one, other] = [...event.touches].filter(({ target }) => frame.contains(target as Node))
    if (!one || !other) {
      pinch = undefined
      return
    }
    // Keeps the browser from scrolling with two fingers. It can't be stopped if it already scrolls with the first one.
    if (event.cancelable) event.preventDefault()
    lastTap = undefined
    const spread = Math.max(1, Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY))
    const middle = toFramePoint({
      clientX: (one.clientX + other.clientX) / 2,
      clientY: (one.clientY + other.clientY) / 2,
    })
    pinch ??= { spread, scale, held: getPicturePoint(middle) }
    zoomTo((pinch.scale * spread) / pinch.spread, pinch.held, middle)
  }
  const onTap = (event: PointerEvent) => {
    if (!event.isPrimary || pinch) return
    const isSecond =
      lastTap !== undefined &&
      event.timeStamp - lastTap.timeStamp < doubleTapMs &&
      Math.hypot(event.clientX - lastTap.clientX, event.clientY - lastTap.clientY) < doubleTapReach
    lastTap = isSecond ? undefined : event
    const at = toFramePoint(event)
    if (isSecond) zoomTo(scale > 1 ? 1 : maxScale, getPicturePoint(at), at)
  }

  const closing = new AbortController()
  const options = { passive: false, signal: closing.signal }
  for (const type of ['touchstart', 'touchmove', 'touchend', 'touchcancel'] as const)
    frame.addEventListener(type, onTouch, options)
  frame.addEventListener('pointerup', onTap, options)
  return () => closing.abort()
}
