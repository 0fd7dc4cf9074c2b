/*
 * Renders the bottom of the page and reports its size to the rest of it. The stage says whether
 * the image is zoomed or the information is open, which hides the upper row. In return, an
 * observer tells the stage the height of the toolbar and gives the height of the whole foot to the
 * styles.
 */
import { ChevronUp } from 'lucide-react'
import { useDeferredValue, useLayoutEffect, useRef } from 'react'
import { marked } from '../../kernel/labels'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import text from '../../theme/text.module.css'
import { Icon } from '../../widgets/icons/icon'
import { BuckScoreButton } from './buck_score/buck_score_button'
import { HqStatus } from './hq_status'
import { itemShown, MediaDetailsBloc } from './media_details_bloc'
import { mediaDetailsTexts as texts } from './media_details_texts'
import styles from './media_foot.module.css'
import { MediaTools } from './media_tools'
import type { Stage } from './stage'
import { ZoneMenu } from './zone_menu'

/**
 * The bottom of the page in portrait orientation: the button for the information, requests to the camera, and the toolbar.
 */
export function MediaFoot({ stage }: { readonly stage: Stage }) {
  const isZoomed = useValue(stage.isZoomed)
  const isRevealed = useValue(stage.isRevealed)
  // The image is rendered first.
  const item = useDeferredValue(useValue(useInstance(MediaDetailsBloc).place, itemShown))
  const foot = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const { current } = foot
    // The toolbar is found by its position, so `MediaTools` has to stay the last element and
    // render an HTML element.
    const bar = current?.lastElementChild
    if (!current || !(bar instanceof HTMLElement)) return
    const observer = new ResizeObserver(() => {
      stage.setBottomBar(bar.offsetHeight)
      // For elements that have to stay above it.
      current.parentElement?.style.setProperty('--foot', `${current.offsetHeight}px`)
    })
    // Both are observed, because the foot also grows with the upper row. With a row of 80 pixels
    // above a bar of 56, the stage gets 56 and `--foot` becomes 136px.
    observer.observe(current)
    observer.observe(bar)
    return () => {
      observer.disconnect()
      // Without a foot, the stage must not keep space for it.
      stage.setBottomBar(0)
    }
  }, [stage])

  // The row stays mounted while it is hidden, and `inert` takes its buttons out of reach. The
  // toolbar isn't affected.
  const isAside = isZoomed || isRevealed
  return (
    <div ref={foot} className={styles.foot}>
      {item && (
        <div className={styles.offers} data-hidden={isAside} inert={isAside}>
          <button
            type="button"
            className={`${styles.more} ${text.labelLarge}`}
            data-pulls
            onClick={stage.openInformation}
            {...marked('mediaDetails_more')}
          >
            <Icon of={ChevronUp} size={20} />
            {texts.moreDetails}
          </button>
          <div className={styles.actions}>
            <HqStatus item={item} />
            <BuckScoreButton item={item} />
            <ZoneMenu item={item} />
          </div>
        </div>
      )}
      <MediaTools place="foot" />
    </div>
  )
}
