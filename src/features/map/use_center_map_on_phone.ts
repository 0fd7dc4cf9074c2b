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

interface MapCenteredOnPhone {
  /**
   * Moves the map to the location that `locate` finds, and again when GPS knows it exactly. If the user moves the map
   * meanwhile, it stays there.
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
  /** Where the app has moved the map, and the possible error. */
  const shown = useRef<PhoneLocation>(undefined)
  const [isLocating, setLocating] = useState(false)

  const isAt = useCallback((place: LocationCoordinates | undefined) => {
    const center = movableMap.current?.view.cameraState.value.center
    return place !== undefined && center !== undefined && isSameAs(center, place, 5)
  }, [])
  const isCenterGuessed = useCallback(
    () => shown.current !== undefined && isRoughLocation(shown.current) && isAt(shown.current),
    [isAt],
  )
  const centerOnPhone = useCallback(
    async (locate: () => Promise<PhoneLocation | undefined>) => {
      const isStillHere = rememberPlace()
      let center = movableMap.current?.view.cameraState.value.center
      const moveTo = (position: PhoneLocation): boolean => {
        if (!isAt(center)) return false
        movableMap.current?.view.moveCamera({ point: position, zoom: closeZoom })
        center = position
        shown.current = position
        return true
      }
      setLocating(true)
      const first = await locate()
      const exact = first && moveTo(first) ? await location.waitForExactLocation(first) : undefined
      setLocating(false)
      if (exact && moveTo(exact) && isRoughLocation(exact) && isStillHere())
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
    return () => {
      movableMap.current = undefined
    }
  }, [map, saved, location, centerOnPhone, isCenterGuessed])
  return { centerOnPhone, isLocating, isCenterGuessed }
}
