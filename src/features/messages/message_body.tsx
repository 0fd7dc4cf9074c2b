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

const dark = ':root { color-scheme: dark; color: #eee; } :where([data-leads-to]) { color: #8ab4f8; }'
const paper =
  ':root { color-scheme: light; background: #fff; color: #1b1b1f; } body { padding-top: 16px; } :where([data-leads-to]) { color: #0b57d0; }'
const choosesColors = /\b(bg)?color\s*[:=]|\bbackground[\w-]*\s*[:=]/i

/** The app's look and the reader's own text size, where the message doesn't say otherwise. */
function frameOf(html: string): string {
  const { fontSize } = getComputedStyle(document.documentElement)
  // Who chooses colours has white paper in mind.
  const look = choosesColors.test(html) ? paper : dark
  return `<!doctype html><meta http-equiv="Content-Security-Policy" content="${policy}"><style>
:root { font: ${fontSize}/1.5 system-ui, sans-serif; }
body { display: flow-root; box-sizing: border-box; margin: 0; padding: 0 16px 24px; overflow-wrap: anywhere; }
img, table { max-width: 100%; height: auto; }
:where([data-leads-to]) { text-decoration: underline; }
${look}
</style>${html}`
}

/** Where the message leads, and the places of the words or pictures that say so. */
interface Link {
  readonly address: string
  readonly name: string
  readonly boxes: readonly DOMRect[]
}

/**
 * What somebody else has written, in a frame in which nothing runs and from which nothing leads away. Safari doesn't even
 * tell of a tap in there: so the links are taken out of the message and laid over it.
 */
export function MessageBody({ html, title, onLink }: MessageBodyProps) {
  const frame = useRef<HTMLIFrameElement>(null)
  const [source] = useState(() => frameOf(html))
  const [links, setLinks] = useState<readonly Link[]>([])

  useEffect(() => {
    let stopWatching: (() => void) | undefined
    // Its words are there long before the last picture, for which the frame's own event waits.
    const look = () => {
      const element = frame.current
      const page = element?.contentDocument
      // Until they come the frame holds an empty page.
      if (!element || page?.URL !== 'about:srcdoc' || page.readyState === 'loading') return
      clearInterval(looking)
      takeLinksOut(page)
      stopWatching = watch(element, page, () => setLinks(linksOf(page)))
    }
    const looking = setInterval(look, lookEveryMs)
    return () => {
      clearInterval(looking)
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

const stayHere = (event: Event) => event.preventDefault()

function takeLinksOut(page: Document): void {
  for (const link of page.querySelectorAll('a, area')) {
    const address = link.getAttribute('href')
    if (address) link.setAttribute('data-leads-to', address)
    link.removeAttribute('href')
  }
  // For whatever else could lead away.
  page.addEventListener('click', stayHere)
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

/** Keeps the frame as high as what it holds, and tells when that has moved. */
function watch(frame: HTMLIFrameElement, page: Document, onMoved: () => void): () => void {
  const heightPx = () => Math.ceil(page.documentElement.getBoundingClientRect().height)
  let settledPx = 0
  const size = new ResizeObserver(() => {
    // Words keep to the phone's width. A table may need more room: once, or it could go on for ever.
    page.body.style.width = `${frame.parentElement?.clientWidth}px`
    const { scrollWidth, clientWidth } = page.documentElement
    if (scrollWidth > clientWidth) frame.style.minWidth ||= `${scrollWidth}px`
    if (heightPx() !== settledPx) frame.style.height = `${heightPx()}px`
    // What is meant to fill the screen has grown with its frame. To follow that would never end.
    settledPx = heightPx()
    onMoved()
  })
  size.observe(page.documentElement)
  return () => size.disconnect()
}
