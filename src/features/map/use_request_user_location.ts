import { useCallback } from 'react'
import { LocationUseCase } from '../../domain/location/location_use_case'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import type { PhoneLocation } from '../../platform/phone_location_sensor'
import { LocationPermissionHelpDialog } from './location_permission_help_dialog'
import { mapTexts as texts } from './map_texts'
import { useMapExitDetector } from './use_map_exit_detector'

/**
 * Returns a function that finds the user's location. If the app has no access to the location, a dialog explains how
 * to allow it, and the function then tries again. `onDismissed` is called if the user closes this dialog. If the user
 * has opened something else in the meantime, no message is shown.
 */
export function useRequestUserLocation(onDismissed?: () => void): () => Promise<PhoneLocation | undefined> {
  const location = useDependency(LocationUseCase)
  const feedback = useDependency(Feedback)
  const rememberPlace = useMapExitDetector()
  return useCallback(async () => {
    for (;;) {
      const isStillHere = rememberPlace()
      const point = await location.getCurrentLocation()
      if (point) return point
      if (!isStillHere()) return undefined
      const status = location.status.value
      if (status !== 'permissionDenied' && status !== 'locationDisable') {
        feedback.showMessage(texts.noPosition, { type: 'error', staticText: true })
        return undefined
      }
      if (!(await feedback.dialog(LocationPermissionHelpDialog, status))) {
        onDismissed?.()
        return undefined
      }
    }
  }, [location, feedback, rememberPlace, onDismissed])
}
