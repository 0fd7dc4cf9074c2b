import { type ReactNode, useEffect, useRef, useState } from 'react'
import { useValue } from '../kernel/state'
import type { ConfigModel } from './map_configuration'
import { MapController } from './map_controller'
import { Ornaments } from './map_ornaments'
import { mapTexts } from './map_texts'
import styles from './map_widget.module.css'

interface MapWidgetProps {
  /** Read once, when the map opens. */
  readonly configuration: ConfigModel
  readonly onMapReady: (controller: MapController) => void
  /** Lies over the map. */
  readonly children?: ReactNode
}

/** A map that any page can embed. The page gets the controller as soon as there is something to draw on. */
export function MapWidget({ configuration, onMapReady, children }: MapWidgetProps) {
  const container = useRef<HTMLDivElement>(null)
  const [controller, setController] = useState<MapController>()
  const opening = useRef({ configuration, onMapReady })

  useEffect(() => {
    if (!container.current) return
    const { configuration, onMapReady } = opening.current
    const opened = new MapController(container.current, configuration)
    let isOpen = true
    setController(opened)
    opened.ready.then(() => isOpen && onMapReady(opened))
    return () => {
      isOpen = false
      opened.dispose()
    }
  }, [])

  return (
    <div className={styles.frame} data-testid="mapWidget">
      <section ref={container} className={styles.map} aria-label={mapTexts.map} />
      {controller && (
        <>
          <Ornaments map={controller} />
          <BaseMapNotice controller={controller} />
        </>
      )}
      {children}
    </div>
  )
}

function BaseMapNotice({ controller }: { readonly controller: MapController }) {
  const state = useValue(controller.view.base.state)
  if (state !== 'simple' && state !== 'failed') return null
  return (
    <p role="status" className={styles.notice}>
      {mapTexts[state]}
    </p>
  )
}
