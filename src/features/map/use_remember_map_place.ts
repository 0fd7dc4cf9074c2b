import { useCallback, useEffect, useRef } from 'react'
import { Feedback } from '../../kernel/feedback'
import { useInstance } from '../../kernel/page_context'
import { CameraMapBloc } from './camera_map_bloc'

/**
 * Returns a version of `Feedback.rememberPlace` for the map: it also notices if the user has selected another device or
 * started another mode of the map since.
 */
export function useRememberMapPlace(): () => () => boolean {
  const feedback = useInstance(Feedback)
  const { state } = useInstance(CameraMapBloc)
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
