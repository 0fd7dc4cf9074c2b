import { useCallback, useEffect, useRef } from 'react'
import { Feedback } from '../../kernel/feedback'
import { useInstance, useIsOnTop } from '../../kernel/page_context'
import { CameraMapBloc } from './camera_map_bloc'

/**
 * Returns a function to call when the user starts something that takes a while. It gives a check for when the result is
 * there: false if the user has gone to another page since, or has opened or begun something else on the map. The result
 * must not open a sheet, dialog or message over that.
 */
export function useAttention(): () => () => boolean {
  const isOnTop = useIsOnTop()
  const { overlays } = useInstance(Feedback)
  const { state } = useInstance(CameraMapBloc)
  const isMounted = useRef(false)
  useEffect(() => {
    isMounted.current = true
    return () => {
      isMounted.current = false
    }
  }, [])
  return useCallback(() => {
    const opened = overlays.value
    const { selectedId, mode } = state.value
    const isSameOnMap = () => state.value.selectedId === selectedId && state.value.mode === mode
    const hasNewOverlay = () => overlays.value.some(overlay => !opened.includes(overlay))
    return () => isMounted.current && isOnTop() && isSameOnMap() && !hasNewOverlay()
  }, [isOnTop, overlays, state])
}
