import { type ComponentType, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { commonTexts } from '../../kernel/common_texts'
import { reportFault } from '../../kernel/faults'
import { Feedback, type MessageAction, type Progress } from '../../kernel/feedback'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import { LifeCycle } from '../../platform/life_cycle'
import text from '../../theme/text.module.css'
import { Button } from '../touch/button'
import { Ring } from '../touch/ring'
import styles from './feedback_host.module.css'

const fetchAheadAfterMs = 3000
const messageStaysMs = 4000
/** One has to read it, think, and get there. */
const offerStaysMs = 10_000
const gapPx = 8
const pageComesMs = 300

/**
 * Stands once above all pages. Progress and messages can be shown from the first moment on. The frames of dialogs and
 * sheets load when the first one opens, or when there is time; when they didn't arrive, the next one tries again.
 */
export function FeedbackHost() {
  const feedback = useInstance(Feedback)
  const isNeeded = useValue(feedback.overlays).length > 0
  const [Overlays, setOverlays] = useState<ComponentType>()
  const isLoaded = Overlays !== undefined

  useEffect(() => {
    if (isLoaded) return
    const load = () =>
      import('./overlays').then(
        loaded => setOverlays(() => loaded.default),
        error => {
          if (!isNeeded) return
          reportFault('dialogs can not be shown', error)
          for (const { close } of feedback.overlays.value) close()
          feedback.showMessage(commonTexts.somethingWentWrongError, { type: 'error' })
        },
      )
    const timer = setTimeout(load, isNeeded ? 0 : fetchAheadAfterMs)
    return () => clearTimeout(timer)
  }, [isLoaded, isNeeded, feedback])

  return (
    <>
      {Overlays && <Overlays />}
      <Blocker />
      <Messages />
    </>
  )
}

function Blocker() {
  const progress = useValue(useInstance(Feedback).progress).at(-1)
  return progress && createPortal(<ProgressView {...progress} />, document.body)
}

function ProgressView({ title, leave }: Progress) {
  const view = useRef<HTMLDivElement>(null)
  // Neither a finger nor a key reaches what lies behind. What is said there must still be heard.
  useLayoutEffect(() => {
    const { activeElement } = document
    const others = [...document.body.children].filter(
      (each): each is HTMLElement =>
        each instanceof HTMLElement && each !== view.current && !each.inert && !each.hasAttribute('aria-live'),
    )
    for (const each of others) each.inert = true
    view.current?.focus()
    return () => {
      for (const each of others) each.inert = false
      returnFocus(activeElement)
    }
  }, [])
  return (
    <div
      ref={view}
      className={styles.progress}
      role="progressbar"
      aria-label={title ?? commonTexts.loading}
      tabIndex={-1}
    >
      <div className={styles.panel} data-has-words={Boolean(title || leave)}>
        <Ring size={40} className={styles.ring} />
        {title && <span className={text.titleLarge}>{title}</span>}
        {leave && (
          <Button look="outlined" onClick={leave}>
            {commonTexts.actionStopWaiting}
          </Button>
        )}
      </div>
    </div>
  )
}

/** To where the work was begun. A field would bring up the keyboard: the button that sends it is as near. */
function returnFocus(former: Element | null): void {
  const button = former instanceof HTMLInputElement && former.form?.querySelector<HTMLElement>('[type=submit]')
  if (button) button.focus({ preventScroll: true })
  else if (former instanceof HTMLElement) former.focus({ preventScroll: true })
}

/** The region is always there: readers only tell of changes in one that they know. */
function Messages() {
  const feedback = useInstance(Feedback)
  const message = useValue(feedback.message)
  const overlays = useValue(feedback.overlays)
  // What is said while the app is in the background waits for its user.
  const isSeen = useValue(useInstance(LifeCycle).state, state => state === 'resumed')
  useEffect(() => {
    if (!message || !isSeen) return
    const staysMs = message.action ? offerStaysMs : messageStaysMs
    const timer = setTimeout(() => feedback.hideMessage(message.id), staysMs)
    return () => clearTimeout(timer)
  }, [feedback, message, isSeen])
  const place = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a dialog that opens or closes has other buttons
  useLayoutEffect(() => {
    if (!message) return
    const rise = () => {
      const { current } = place
      current?.style.removeProperty('--foot')
      current?.style.setProperty('--foot', `${footPx(current.getBoundingClientRect())}px`)
    }
    rise()
    // The page that it leads to may only just be coming.
    const timer = setTimeout(rise, pageComesMs)
    return () => clearTimeout(timer)
  }, [message, overlays])
  return createPortal(
    <div ref={place} className={styles.messages} role="status" aria-live="polite">
      {message && (
        <div key={message.id} className={`${styles.message} ${text.bodyMedium}`} data-type={message.type}>
          {message.text}
          {message.action && <MessageButton id={message.id} action={message.action} />}
        </div>
      )}
    </div>,
    document.body,
  )
}

function MessageButton({ id, action }: { readonly id: number; readonly action: MessageAction }) {
  const feedback = useInstance(Feedback)
  const take = () => {
    feedback.hideMessage(id)
    action.onTap()
  }
  return (
    <button type="button" className={`${styles.action} ${text.labelLarge}`} onClick={take}>
      {action.label}
    </button>
  )
}

/**
 * Returns how far above the screen's lower edge a message has to stand so that it doesn't cover the buttons of the dialog,
 * sheet, map or page in sight: the user may want them next.
 */
function footPx(message: DOMRect): number {
  const dialog = [...document.querySelectorAll('[role="dialog"][data-open]')].at(-1)
  const feet = (dialog ?? document).querySelectorAll('main > footer, main form > [type="submit"], [data-foot]')
  const inSight = [...feet].map(foot => foot.getBoundingClientRect())
  // On a phone on its side they may stand beside the content.
  const below = inSight.filter(({ width, height }) => height > 0 && width > innerWidth / 4)
  // Below a dialog in the middle of the screen there may be room for the message.
  const inTheWay = dialog ? below.filter(({ top, bottom }) => top < message.bottom && bottom > message.top) : below
  const highest = Math.max(0, ...inTheWay.map(({ top }) => innerHeight - top))
  return highest && highest + gapPx
}
