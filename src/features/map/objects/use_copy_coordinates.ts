import { useCallback } from 'react'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import type { LocationCoordinates } from '../../../models/location_coordinates'
import { formatDecimalDegrees } from '../../../utils/wkt'
import { mapObjectTexts as texts } from './objects_texts'

/** Formats coordinates for display: "45.5000°, -93.0000°". */
export const formatCoordinates = ({ lat, lon }: LocationCoordinates): string => `${lat.toFixed(4)}°, ${lon.toFixed(4)}°`

/** Returns a function that copies coordinates in the format that other apps expect: "45.5, -93.0". */
export function useCopyCoordinates(): (place: LocationCoordinates) => Promise<void> {
  const feedback = useDependency(Feedback)
  return useCallback(
    async ({ lat, lon }) => {
      try {
        await navigator.clipboard.writeText(`${formatDecimalDegrees(lat)}, ${formatDecimalDegrees(lon)}`)
        feedback.showMessage(texts.coordinatesCopied, { type: 'successful' })
      } catch {
        feedback.showMessage(texts.notCopied, { type: 'error', staticText: true })
      }
    },
    [feedback],
  )
}
