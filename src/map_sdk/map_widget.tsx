import { type EffectCallback, type ReactNode, useEffect, useReducer, useRef, useState } from 'react'
import { reportError } from '../kernel/error_reporting'
import { useObservableValue } from '../kernel/state'
import type { ConfigModel } from './initial_map_configuration'
import { MapCompassScaleAndLogo } from './map_compass_scale_and_logo'
import { MapController } from './map_controller'
import type { MapViewport } from './map_view'
import styles from './map_widget.module.css'
import { mapWidgetTexts } from './map_widget_texts'

interface MapWidgetProps {
  /** Initial configuration. Changes after the map has opened have no effect. */
  readonly configuration: ConfigModel
  /**
   * Called when the first map style is loaded. May return a function that is called before this map closes, like the
   * cleanup of an effect.
   */
  readonly onMapReady: (controller: MapController) => ReturnType<EffectCallback>
  /** Content that is shown over the map. */
  readonly children?: ReactNode
}

/**
 * A map for any page. If the phone takes the map's graphics context away, the map closes, and `onMapReady` is called with
 * a new one.
 */
export function MapWidget({ configuration, onMapReady, children }: MapWidgetProps) {
  const container = useRef<HTMLDivElement>(null)
  /** Null if the phone can't show maps, for example without WebGL. */
  const [controller, setController] = useState<MapController | null>()
  const opening = useRef({ configuration, onMapReady })
  const lostView = useRef<MapViewport>(undefined)
  const [reopenCount, reopen] = useReducer((count: number) => count + 1, 0)

  // biome-ignore lint/correctness/useExhaustiveDependencies: opens the map again when `reopenCount` changes
  useEffect(() => {
    if (!container.current) return
    const { configuration, onMapReady } = opening.current
    const view = lostView.current
    lostView.current = undefined
    const opened = tryToOpen(container.current, { ...configuration, point: view?.center ?? configuration.point })
    setController(opened)
    if (!opened) return
    if (view) opened.view.moveCamera({ zoom: view.zoom, bearing: view.bearing })
    let isOpen = true
    let cleanUp: ReturnType<EffectCallback>
    void opened.ready.then(() => {
      if (isOpen) cleanUp = onMapReady(opened)
    })
    const close = () => {
      if (isOpen) cleanUp?.()
      isOpen = false
    }
    const lossSubscription = opened.view.contextLoss.subscribe(() => {
      lostView.current = opened.view.cameraState.value
      // Only close the map here. The next render ends the effects that use it, and then disposes it.
      close()
      reopen()
    })
    return () => {
      lossSubscription.unsubscribe()
      close()
      opened.dispose()
    }
  }, [reopenCount])

  return (
    <div className={styles.frame} data-testid="mapWidget">
      <div ref={container} className={styles.map} />
      {controller === null && (
        <p role="alert" className={styles.notice}>
          {mapWidgetTexts.impossible}
        </p>
      )}
      {controller && (
        <>
          <MapCompassScaleAndLogo map={controller} />
          <BaseMapNotice controller={controller} />
        </>
      )}
      {children}
    </div>
  )
}

function tryToOpen(container: HTMLElement, configuration: ConfigModel): MapController | null {
  try {
    return new MapController(container, configuration)
  } catch (error) {
    reportError('map', error)
    return null
  }
}

function BaseMapNotice({ controller }: { readonly controller: MapController }) {
  const base = useObservableValue(controller.view.base.state)
  const hasHoles = useObservableValue(controller.view.base.hasMissingTiles)
  const workers = useObservableValue(controller.view.workers.state)
  const state = base !== 'shown' ? base : workers !== 'running' ? workers : hasHoles ? 'simple' : base
  if (state === 'shown') return null
  return (
    <p role="status" className={`${styles.notice} ${styles[state]}`}>
      {mapWidgetTexts[state]}
    </p>
  )
}
