import { useEffect, useRef, useState } from 'react'
import styles from './message_center_details_page.module.css'

interface MessageBodyProps {
  readonly html: string
  readonly title: string
  readonly onLink: (address: string) => void
}

const pollIntervalMs = 50

/** The Content Security Policy of a message: it can load images, but no scripts or other files. */
const policy =
  "default-src 'none'; img-src https: http: data:; style-src 'unsafe-inline'; form-action 'none'; base-uri 'none'"

const darkStyle = ':root { color-scheme: dark; color: #eee; } :where([data-leads-to]) { color: #8ab4f8; }'
const lightStyle =
  ':root { color-scheme: light; background: #fff; color: #1b1b1f; } body { padding-top: 16px; } :where([data-leads-to]) { color: #0b57d0; }'
const setsColors = /\b(bg)?color\s*[:=]|\bbackground[\w-]*\s*[:=]/i

/** Returns a complete HTML document with the message. The app's colors and text size are the defaults. */
function frameOf(html: string): string {
  const { fontSize } = getComputedStyle(document.documentElement)
  // Messages that set colors are designed for a white background, so show them on a light one. On the app's dark
  // background, their text could be unreadable.
  const colorStyle = setsColors.test(html) ? lightStyle : darkStyle
  return `<!doctype html><meta http-equiv="Content-Security-Policy" content="${policy}"><style>
:root { font: ${fontSize}/1.5 system-ui, sans-serif; }
body { display: flow-root; box-sizing: border-box; margin: 0; padding: 0 16px 24px; overflow-wrap: anywhere; }
img, table { max-width: 100%; height: auto; }
:where([data-leads-to]) { text-decoration: underline; }
${colorStyle}
</style>${html}`
}

/** A link of the message, with the positions of its text and images. */
interface Link {
  readonly address: string
  readonly name: string
  readonly boxes: readonly DOMRect[]
}

/**
 * Shows the HTML of a message in a sandboxed frame, without scripts and navigation. Safari doesn't even report taps in
 * such a frame, so a button is placed on top of each link.
 */
export function MessageBody({ html, title, onLink }: MessageBodyProps) {
  const frame = useRef<HTMLIFrameElement>(null)
  const [source] = useState(() => frameOf(html))
  const [links, setLinks] = useState<readonly Link[]>([])

  useEffect(() => {
    let stopWatching: (() => void) | undefined
    // Polls instead of using the frame's `load` event, which waits for the last image. The text is available much
    // earlier.
    const prepareWhenReady = () => {
      const element = frame.current
      const page = element?.contentDocument
      // Keeps polling: at first, the frame contains an empty page instead of the message.
      if (!element || page?.URL !== 'about:srcdoc' || page.readyState === 'loading') return
      clearInterval(timer)
      disableLinks(page)
      stopWatching = watchLayout(element, page, () => setLinks(linksOf(page)))
    }
    const timer = setInterval(prepareWhenReady, pollIntervalMs)
    return () => {
      clearInterval(timer)
      stopWatching?.()
    }
  }, [])
  return (
    <div className={styles.body}>
      <iframe ref={frame} title={title} sandbox="allow-same-origin" srcDoc={source} />
      {links.map(({ address, name, boxes: [first, ...others] }) => (
        <button
          key={`${address} ${first?.x} ${first?.y}`}
          type="button"
          className={styles.link}
          style={placeOf(first)}
          aria-label={name}
          onClick={() => onLink(address)}
        >
          {others.map(box => (
            <span key={`${box.x} ${box.y} ${box.width}`} style={placeOf(box, first)} />
          ))}
        </button>
      ))}
    </div>
  )
}

const placeOf = (box = new DOMRect(), from = new DOMRect()) => ({
  left: box.x - from.x,
  top: box.y - from.y,
  width: box.width,
  height: box.height,
})

const preventDefault = (event: Event) => event.preventDefault()

function disableLinks(page: Document): void {
  for (const link of page.querySelectorAll('a, area')) {
    const address = link.getAttribute('href')
    if (address) link.setAttribute('data-leads-to', address)
    link.removeAttribute('href')
  }
  // Blocks all other elements that could navigate, such as the buttons of forms.
  page.addEventListener('click', preventDefault)
}

function linksOf(page: Document): readonly Link[] {
  const links = [...page.querySelectorAll('[data-leads-to]')].map(link => {
    const parts = [link, ...link.querySelectorAll('*')]
    const picture = link.querySelector('img')?.alt
    const address = link.getAttribute('data-leads-to') ?? ''
    return {
      address,
      name: link.textContent?.trim() || picture || address,
      boxes: parts.flatMap(part => [...part.getClientRects()]).filter(({ width, height }) => width * height > 0),
    }
  })
  return links.filter(({ boxes }) => boxes.length > 0)
}

/** Adapts the frame's height to its content. Calls `onMoved` when the layout has changed. */
function watchLayout(frame: HTMLIFrameElement, page: Document, onMoved: () => void): () => void {
  const heightPx = () => Math.ceil(page.documentElement.getBoundingClientRect().height)
  let settledPx = 0
  const size = new ResizeObserver(() => {
    // Wrap the text at the phone's width. If a table is wider, widen the frame so that the table fits. Do this only
    // once: some tables are always wider than their frame, so the frame would grow forever.
    page.body.style.width = `${frame.parentElement?.clientWidth}px`
    const { scrollWidth, clientWidth } = page.documentElement
    if (scrollWidth > clientWidth) frame.style.minWidth ||= `${scrollWidth}px`
    if (heightPx() !== settledPx) frame.style.height = `${heightPx()}px`
    // Some messages have content whose height depends on the frame's height. This content has just grown together
    // with the frame. Remember its new height, so that the frame doesn't react to this growth and grow forever.
    settledPx = heightPx()
    onMoved()
  })
  size.observe(page.documentElement)
  return () => size.disconnect()
}
