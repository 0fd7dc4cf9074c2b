import { useEffect, useState } from 'react'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import { lineLength } from '../../../map_sdk/geometry/measurer'
import { measurementUnit } from '../../../storage/display_preferences'
import { useStoredPreference } from '../../../storage/preference_store'
import { ConfirmationDialog } from '../../../widgets/frames/confirmation_dialog'
import { Button } from '../../../widgets/touch/button'
import { useRequestUserLocation } from '../use_request_user_location'
import { MapObjectEditingControls } from './map_object_editing_controls'
import { MapObjectEditorBloc } from './map_object_editor_bloc'
import { formatLengthInMetersOrYards } from './map_shape_sizes'
import { mapShapeTexts as texts } from './map_shape_texts'
import { useMapShapeAnalytics } from './use_map_shape_analytics'

const gpsTimeoutMs = 30_000

/** Records a path while the user walks it. */
export function PathRecordingControls() {
  const editor = useDependency(MapObjectEditorBloc)
  const feedback = useDependency(Feedback)
  const trackTool = useMapShapeAnalytics()
  const findUser = useRequestUserLocation()
  const [isLooking, setLooking] = useState(false)
  const [system] = useStoredPreference(measurementUnit)
  const { walk } = editor
  const { status, points, isBlocked = false } = useObservableValue(walk.state)
  const hasStarted = status === 'recording' || status === 'paused'

  const start = async () => {
    const stateBefore = editor.state.value
    setLooking(true)
    // If the phone's position isn't available, `findUser` explains how to allow access. If the user does so, recording
    // starts, unless they have closed these controls in the meantime.
    if (!(await walk.start()) && (await findUser()) && editor.state.value === stateBefore) await walk.start()
    setLooking(false)
  }
  const resume = async () => {
    if (!isBlocked || (await findUser())) walk.resume()
  }
  const finish = () => {
    feedback.clearMessage()
    if (points.length < 2) {
      const reason = points.length === 0 ? texts.walkLacksGps : texts.notEnoughPoints
      feedback.showMessage(reason, { type: 'error', staticText: true })
      return
    }
    walk.pause()
    editor.finishDrawing({ shape: [points], drawing: 'walk' })
  }
  const stop = async () => {
    trackTool('Map Tools_Create Line_cancel', { length: lineLength(points) })
    if (points.length > 1) {
      const question = { title: texts.discardWalkTitle, message: texts.discardWalkText, action: texts.discard }
      if (!(await feedback.dialog(ConfirmationDialog, { ...question, tone: 'danger' }))) return
    }
    void walk.clear()
    editor.close()
  }
  const length = `${texts.length}: ${formatLengthInMetersOrYards(lineLength(points), system)}`
  const progress = points.length === 0 ? <GpsTip /> : points.length === 1 ? texts.walkTip : length
  return (
    <MapObjectEditingControls
      tip={status === 'paused' ? texts.walkWaits : status === 'recording' ? progress : texts.walkTip}
      stop={hasStarted ? texts.stopWalking : texts.stopDrawing}
      onStop={() => void stop()}
    >
      {hasStarted ? (
        <>
          <Button
            onClick={() => (status === 'paused' ? void resume() : walk.pause())}
            {...getTestIdAttributes('walk_pause')}
          >
            {status === 'paused' ? texts.resume : texts.pause}
          </Button>
          <Button look="filled" onClick={finish} {...getTestIdAttributes('walk_finish')}>
            {texts.stopWalk}
          </Button>
        </>
      ) : (
        <Button
          look="filled"
          isWorking={isLooking || status === 'starting'}
          onClick={() => void start()}
          {...getTestIdAttributes('walk_start')}
        >
          {texts.startWalk}
        </Button>
      )}
    </MapObjectEditingControls>
  )
}

/**
 * Shown until the path has its first point. If the app may only use the phone's approximate location, it would never get
 * one.
 */
function GpsTip() {
  const [isLate, setLate] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setLate(true), gpsTimeoutMs)
    return () => clearTimeout(timer)
  }, [])
  return isLate ? texts.walkLacksGps : texts.walkWaitsForGps
}
