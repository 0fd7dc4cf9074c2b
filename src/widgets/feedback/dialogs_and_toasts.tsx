import { type ComponentType, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { commonTexts } from '../../kernel/common_texts'
import { reportError } from '../../kernel/error_reporting'
import {
  Feedback,
  type LoadingOverlayState,
  type ToastMessageAction,
  type ToastMessageState,
} from '../../kernel/feedback'
import { useDependency, useRouter } from '../../kernel/page_context'
import { postponePageFocus } from '../../kernel/page_focus'
import { useObservableValue } from '../../kernel/state'
import { AppLifeCycle } from '../../platform/life_cycle'
import screenReader from '../../theme/screen_reader_only.module.css'
import text from '../../theme/text.module.css'
import { Button } from '../touch/button'
import { Spinner } from '../touch/spinner'
import styles from './dialogs_and_toasts.module.css'

const preloadDelayMs = 3000
const messageMs = 4000
/** Messages with a button stay longer, so that there is time to read, decide and tap. */
const actionMessageMs = 10_000
const gapPx = 8
const pageOpeningMs = 300

/**
 * Shows progress, messages, dialogs and sheets above all pages. The code for dialogs and sheets is loaded shortly after
 * the start, or when the first one opens. If loading fails, the app tries again when the next dialog opens.
 */
export function DialogsAndToasts() {
  const feedback = useDependency(Feedback)
  const isNeeded = useObservableValue(feedback.overlays).length > 0
  const [Overlays, setOverlays] = useState<ComponentType>()
  const isLoaded = Overlays !== undefined

  useEffect(() => {
    if (isLoaded) return
    const load = () =>
      import('./open_dialogs_and_sheets').then(
        loaded => setOverlays(() => loaded.default),
        error => {
          if (!isNeeded) return
          reportError('dialogs can not be shown', error)
          for (const { close } of feedback.overlays.value) close()
          feedback.showMessage(commonTexts.somethingWentWrongError, { type: 'error' })
        },
      )
    const timer = setTimeout(load, isNeeded ? 0 : preloadDelayMs)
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
  const progress = useObservableValue(useDependency(Feedback).progress).at(-1)
  return progress && createPortal(<ProgressView {...progress} />, document.body)
}

function ProgressView({ title, dismiss }: LoadingOverlayState) {
  const view = useRef<HTMLDivElement>(null)
  // Blocks taps and keys on the page behind the progress indicator. Live regions stay active, so that screen readers
  // still announce messages.
  useLayoutEffect(() => {
    const { activeElement } = document
    const others = [...document.body.children].filter(
      (each): each is HTMLElement =>
        each instanceof HTMLElement && each !== view.current && !each.inert && !each.hasAttribute('aria-live'),
    )
    const focusOpenedPage = postponePageFocus()
    for (const each of others) each.inert = true
    view.current?.focus()
    return () => {
      for (const each of others) each.inert = false
      if (!focusOpenedPage()) returnFocus(activeElement)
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
      <div className={styles.panel} data-has-words={Boolean(title || dismiss)}>
        <Spinner size={40} className={styles.ring} />
        {title && <span className={text.titleLarge}>{title}</span>}
        {dismiss && (
          <Button look="outlined" onClick={dismiss}>
            {commonTexts.actionStopWaiting}
          </Button>
        )}
      </div>
    </div>
  )
}

/**
 * When the progress indicator disappears, returns the focus to the control that had it before. If this control is a
 * text field, the form's submit button gets the focus instead, since focusing the text field would open the keyboard.
 */
function returnFocus(previous: Element | null): void {
  const button = previous instanceof HTMLInputElement && previous.form?.querySelector<HTMLElement>('[type=submit]')
  if (button) button.focus({ preventScroll: true })
  else if (previous instanceof HTMLElement) previous.focus({ preventScroll: true })
}

/**
 * The live region is always mounted: screen readers only announce changes in regions that they already know. It isn't
 * atomic, since they would then repeat a message that is still visible with each later one.
 */
function Messages() {
  const feedback = useDependency(Feedback)
  const messages = useObservableValue(feedback.messages)
  const announcement = useObservableValue(feedback.announcement)
  const overlays = useObservableValue(feedback.overlays)
  const pages = useObservableValue(useRouter().pages)
  const region = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: other pages and dialogs have other buttons at the bottom
  useLayoutEffect(() => {
    if (messages.length === 0) return
    const updatePosition = () => {
      const { current } = region
      current?.style.removeProperty('--foot')
      current?.style.setProperty('--foot', `${footPx(current.getBoundingClientRect())}px`)
    }
    updatePosition()
    // Update the position again after a new page has opened, since its buttons at the bottom may be different.
    const timer = setTimeout(updatePosition, pageOpeningMs)
    return () => clearTimeout(timer)
  }, [messages, overlays, pages])
  return createPortal(
    <div ref={region} className={styles.messages} role="status" aria-live="polite" aria-atomic={false}>
      {messages.map(message => (
        <Message key={message.id} {...message} />
      ))}
      {announcement && (
        <span key={announcement.id} className={screenReader.only}>
          {announcement.text}
        </span>
      )}
    </div>,
    document.body,
  )
}

function Message({ id, text: content, type, action }: ToastMessageState) {
  const feedback = useDependency(Feedback)
  const durationMs = action ? actionMessageMs : messageMs
  // Messages that arrive while the app is in the background stay until the user returns to it.
  const isSeen = useObservableValue(useDependency(AppLifeCycle).state, state => state === 'resumed')
  useEffect(() => {
    if (!isSeen) return
    const timer = setTimeout(() => feedback.hideMessage(id), durationMs)
    return () => clearTimeout(timer)
  }, [feedback, id, durationMs, isSeen])
  return (
    <div className={`${styles.message} ${text.bodyMedium}`} data-type={type} data-action={action !== undefined}>
      {content}
      {action && <MessageButton id={id} action={action} />}
    </div>
  )
}

function MessageButton({ id, action }: { readonly id: number; readonly action: ToastMessageAction }) {
  const feedback = useDependency(Feedback)
  const runAction = () => {
    feedback.hideMessage(id)
    action.onTap()
  }
  return (
    <button type="button" className={`${styles.action} ${text.labelLarge}`} onClick={runAction}>
      {action.label}
    </button>
  )
}

/** Returns the distance that a message keeps from the screen's lower edge, so that it doesn't cover any buttons. */
function footPx(message: DOMRect): number {
  const dialog = [...document.querySelectorAll('[role="dialog"][data-open]')].at(-1)
  const bottomBars = (dialog ?? document).querySelectorAll('main > footer, main form > [type="submit"], [data-foot]')
  // Ignores the buttons of a dialog that is closing.
  const remainingBars = [...bottomBars].filter(bar => !bar.closest('[role="dialog"]:not([data-open])'))
  const rects = remainingBars.map(bar => bar.getBoundingClientRect())
  // Ignores narrow elements. In landscape orientation, the buttons may be beside the content, so a message doesn't
  // have to stay above them.
  const below = rects.filter(({ width, height }) => height > 0 && width > innerWidth / 4)
  // If a dialog is open, the message may fit below it. So only consider the buttons that the message would cover.
  const overlapping = dialog ? below.filter(({ top, bottom }) => top < message.bottom && bottom > message.top) : below
  const highest = Math.max(0, ...overlapping.map(({ top }) => innerHeight - top))
  return highest && highest + gapPx
}
