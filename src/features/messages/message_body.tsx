import { useEffect, useRef, useState } from 'react'
import styles from './message_center_details_page.module.css'

interface MessageBodyProps {
  readonly html: string
  readonly title: string
  readonly onLink: (address: string) => void
}

const lookEveryMs = 50

/** Pictures are all that a message may fetch, whatever it holds. */
const policy =
  "default-src 'none'; img-src https: http: data:; style-src 'unsafe-inline'; form-action 'none'; base-uri 'none'"

const dark = ':root { color-scheme: dark; color: #eee; } a { color: #8ab4f8; }'
const paper = ':root { color-scheme: light; background: #fff; color: #1b1b1f; } body { padding-top: 16px; }'
const choosesColors = /\b(bg)?color\s*[:=]|\bbackground[\w-]*\s*[:=]/i

/** The app's look and the reader's own text size, where the message doesn't say otherwise. */
function frameOf(html: string): string {
  const { fontSize } = getComputedStyle(document.documentElement)
  // Who chooses colours has white paper in mind.
  const look = choosesColors.test(html) ? paper : dark
  return `<!doctype html><meta http-equiv="Content-Security-Policy" content="${policy}"><style>
:root { font: ${fontSize}/1.5 system-ui, sans-serif; }
body { display: flow-root; margin: 0; padding: 0 16px 24px; overflow-wrap: anywhere; }
img, table { max-width: 100%; height: auto; }
${look}
</style>${html}`
}

/**
 * What somebody else has written, in a frame in which nothing runs and from which nothing leads away. The app follows its
 * links.
 */
export function MessageBody({ html, title, onLink }: MessageBodyProps) {
  const frame = useRef<HTMLIFrameElement>(null)
  const latest = useRef(onLink)
  latest.current = onLink
  const [source] = useState(() => frameOf(html))

  useEffect(() => {
    let stopWatching: (() => void) | undefined
    // Its words are there long before the last picture, for which the frame's own event waits.
    const look = () => {
      const element = frame.current
      const page = element?.contentDocument
      // Until they come the frame holds an empty page.
      if (!element || page?.URL !== 'about:srcdoc' || !page.body) return
      clearInterval(looking)
      stopWatching = watch(element, page, address => latest.current(address))
    }
    const looking = setInterval(look, lookEveryMs)
    return () => {
      clearInterval(looking)
      stopWatching?.()
    }
  }, [])
  return <iframe ref={frame} className={styles.body} title={title} sandbox="allow-same-origin" srcDoc={source} />
}

/** Keeps the frame as high as what it holds. */
function watch(frame: HTMLIFrameElement, page: Document, onLink: (address: string) => void): () => void {
  const heightPx = () => Math.ceil(page.documentElement.getBoundingClientRect().height)
  let settledPx = 0
  const size = new ResizeObserver(() => {
    if (heightPx() === settledPx) return
    frame.style.height = `${heightPx()}px`
    // What is meant to fill the screen has grown with its frame. To follow that would never end.
    settledPx = heightPx()
  })
  size.observe(page.documentElement)
  const follow = (event: Event) => {
    const link = (event.target as Element).closest('a, area')
    if (!link) return
    event.preventDefault()
    const address = link.getAttribute('href')
    if (address) onLink(address)
  }
  const taps = ['click', 'auxclick']
  for (const type of taps) page.addEventListener(type, follow)
  return () => {
    size.disconnect()
    for (const type of taps) page.removeEventListener(type, follow)
  }
}
