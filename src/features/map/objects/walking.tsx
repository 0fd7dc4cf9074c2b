import { useState } from 'react'
import { Feedback } from '../../../kernel/feedback'
import { marked } from '../../../kernel/labels'
import { useInstance } from '../../../kernel/page_context'
import { useValue } from '../../../kernel/state'
import { lineLength } from '../../../map_sdk/geometry/measurer'
import { useChoice } from '../../../storage/choices'
import { measurementUnit } from '../../../storage/view_choices'
import { QuestionDialog } from '../../../widgets/frames/question_dialog'
import { Button } from '../../../widgets/touch/button'
import { useUserPlace } from '../use_user_place'
import { MapWorkBloc } from './map_work_bloc'
import { OverMap } from './over_map'
import { lengthText } from './tool_sizes'
import { toolTexts as texts } from './tool_texts'
import { useTrackTool } from './use_track_tool'

/** Records a path while the user walks it. */
export function Walking() {
  const work = useInstance(MapWorkBloc)
  const feedback = useInstance(Feedback)
  const trackTool = useTrackTool()
  const findUser = useUserPlace()
  const [isLooking, setLooking] = useState(false)
  const [system] = useChoice(measurementUnit)
  const { walk } = work
  const { status, points, isBlocked = false } = useValue(walk.state)
  const hasStarted = status === 'recording' || status === 'paused'

  const start = async () => {
    setLooking(true)
    // If there is no position, `findUser` explains why. The user may have allowed access by then.
    if (!(await walk.start()) && (await findUser())) await walk.start()
    setLooking(false)
  }
  const resume = async () => {
    if (!isBlocked || (await findUser())) walk.resume()
  }
  const finish = () => {
    feedback.forgetMessage()
    if (points.length < 2) {
      feedback.showMessage(texts.notEnoughPoints, { type: 'error', staticText: true })
      return
    }
    walk.pause()
    work.nameTool({ shape: [points], drawing: 'walk' })
  }
  const stop = async () => {
    trackTool('Map Tools_Create Line_cancel', { length: lineLength(points) })
    if (points.length > 1) {
      const question = { title: texts.discardWalkTitle, message: texts.discardWalkText, action: texts.discard }
      if (!(await feedback.dialog(QuestionDialog, { ...question, tone: 'danger' }))) return
    }
    void walk.forget()
    work.close()
  }
  const length = `${texts.length}: ${lengthText(lineLength(points), system)}`
  return (
    <OverMap
      tip={status === 'recording' && points.length > 1 ? length : status === 'paused' ? texts.walkWaits : texts.walkTip}
      stop={hasStarted ? texts.stopWalking : texts.stopDrawing}
      onStop={() => void stop()}
    >
      {hasStarted ? (
        <>
          <Button onClick={() => (status === 'paused' ? void resume() : walk.pause())} {...marked('walk_pause')}>
            {status === 'paused' ? texts.resume : texts.pause}
          </Button>
          <Button look="filled" onClick={finish} {...marked('walk_finish')}>
            {texts.stopWalk}
          </Button>
        </>
      ) : (
        <Button
          look="filled"
          isWorking={isLooking || status === 'starting'}
          onClick={() => void start()}
          {...marked('walk_start')}
        >
          {texts.startWalk}
        </Button>
      )}
    </OverMap>
  )
}
