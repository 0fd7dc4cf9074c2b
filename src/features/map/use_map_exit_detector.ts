import { useCallback, useEffect, useRef } from 'react'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { CameraMapBloc } from './camera_map_bloc'

/**
 * Returns a function that remembers the user's place in the app before a slow task. Its result is a function that
 * tells after the task whether the user is still there. Unlike `Feedback.rememberPlace`, this also checks the
 * selected device and the mode of the map.
 */
export function useMapExitDetector(): () => () => boolean {
  const feedback = useDependency(Feedback)
  const { state } = useDependency(CameraMapBloc)
  const isMounted = useRef(false)
  useEffect(() => {
    isMounted.current = true
    return () => {
      isMounted.current = false
    }
  }, [])
  return useCallback(() => {
    const isStillHere = feedback.rememberPlace()
    const { selectedId, mode } = state.value
    return () =>
      isMounted.current && isStillHere() && state.value.selectedId === selectedId && state.value.mode === mode
  }, [feedback, state])
}
