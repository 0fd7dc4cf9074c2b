import { useCallback, useEffect, useRef, useState } from 'react'
import { LocationUseCase } from '../../domain/location/location_use_case'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import type { MapController } from '../../map_sdk/map_controller'
import { isSameAs, type LocationCoordinates } from '../../models/location_coordinates'
import { isRoughLocation, type PhoneLocation } from '../../platform/phone_location_sensor'
import { mapTexts as texts } from './map_texts'
import { useMapExitDetector } from './use_map_exit_detector'

const closeZoom = 15
/** About a centimeter: on a map that is zoomed in, users choose a place by moving it a little. */
const sameCenterDecimals = 7

interface MapCenteredOnPhone {
  /**
   * Moves the map to the location that `locate` finds, and again when GPS knows it exactly. If the user moves the map
   * meanwhile, it stays there. Zooming doesn't count, although it also shifts the map's center.
   */
  readonly centerOnPhone: (locate: () => Promise<PhoneLocation | undefined>) => Promise<void>
  readonly isLocating: boolean
  /** Whether the map is still where the app has moved it without knowing exactly where the phone is. */
  readonly isCenterGuessed: () => boolean
}

/**
 * Centers the map of the location editor on the phone, since users often stand beside the device. If the device has a
 * `saved` location, only at the user's request. `map` is undefined while it mustn't move.
 */
export function useCenterMapOnPhone(
  map: MapController | undefined,
  saved: LocationCoordinates | undefined,
): MapCenteredOnPhone {
  const location = useDependency(LocationUseCase)
  const feedback = useDependency(Feedback)
  const rememberPlace = useMapExitDetector()
  const movableMap = useRef<MapController>(undefined)
  /**
   * The map's center when the app has last moved it, and the possible error. If the map is elsewhere, the user has chosen
   * that place.
   */
  const shown = useRef<PhoneLocation>(undefined)
  const [isLocating, setLocating] = useState(false)

  const isAt = useCallback((place: LocationCoordinates | undefined) => {
    const center = movableMap.current?.view.cameraState.value.center
    return place !== undefined && center !== undefined && isSameAs(center, place, sameCenterDecimals)
  }, [])
  const isCenterGuessed = useCallback(
    () => shown.current !== undefined && isRoughLocation(shown.current) && isAt(shown.current),
    [isAt],
  )
  const centerOnPhone = useCallback(
    async (locate: () => Promise<PhoneLocation | undefined>) => {
      const isStillHere = rememberPlace()
      await movableMap.current?.view.waitUntilStill()
      const center = movableMap.current?.view.cameraState.value.center
      if (center && !isAt(shown.current)) shown.current = { ...center, accuracy: 0 }
      const moveTo = async (position: PhoneLocation, zoom?: number): Promise<boolean> => {
        await movableMap.current?.view.waitUntilStill()
        if (!isAt(shown.current)) return false
        movableMap.current?.view.moveCamera({ point: position, zoom })
        shown.current = position
        return true
      }
      setLocating(true)
      const first = await locate()
      const exact = first && (await moveTo(first, closeZoom)) ? await location.waitForExactLocation(first) : undefined
      const hasMoved = exact !== undefined && (await moveTo(exact))
      // Not before the map has moved: the user may save the place as soon as the search ends.
      setLocating(false)
      if (hasMoved && isRoughLocation(exact) && isStillHere())
        feedback.showMessage(texts.roughPosition, { staticText: true })
    },
    [location, feedback, rememberPlace, isAt],
  )
  useEffect(() => {
    movableMap.current = map
    if (map && !saved) {
      shown.current ??= { ...map.view.cameraState.value.center, accuracy: Number.POSITIVE_INFINITY }
      if (isCenterGuessed()) void centerOnPhone(() => location.getCurrentLocation())
    }
    const zooming = map?.view.zoomGestures.subscribe(({ from, to }) => {
      if (shown.current && isSameAs(from, shown.current, sameCenterDecimals))
        shown.current = { ...shown.current, ...to }
    })
    return () => {
      movableMap.current = undefined
      zooming?.unsubscribe()
    }
  }, [map, saved, location, centerOnPhone, isCenterGuessed])
  return { centerOnPhone, isLocating, isCenterGuessed }
}
