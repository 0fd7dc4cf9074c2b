import { Camera } from 'lucide-react'
import { useState } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { QuickConnectUseCase } from '../../domain/devices/quick_connect_use_case'
import { Feedback } from '../../kernel/feedback'
import { marked } from '../../kernel/labels'
import { useInstance } from '../../kernel/page_context'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceInfoProperties } from '../../models/camera/device_analytics'
import { Button } from '../../widgets/touch/button'
import { cardActionsTexts as texts } from './card_actions_texts'
import { QuestionDialog } from './question_dialog'

/** In place of the request where a camera takes none: offers to change that. */
export function QuickConnectButton({ camera }: { readonly camera: AppCameraModel }) {
  const quickConnect = useInstance(QuickConnectUseCase)
  const feedback = useInstance(Feedback)
  const analytics = useInstance(AnalyticsUseCase)
  const [isWorking, setIsWorking] = useState(false)
  const { name } = camera

  const turnOn = async () => {
    const question = { title: texts.quickConnectTitle, message: texts.quickConnectMessage(name), action: texts.turnOn }
    if (!(await feedback.dialog(QuestionDialog, question))) return
    setIsWorking(true)
    try {
      await quickConnect.turnOn(camera)
      analytics.track('QuickConnect', deviceInfoProperties(camera))
      feedback.showMessage(texts.onDemandSuccessful(name), { type: 'successful' })
    } catch {
      feedback.showMessage(texts.quickConnectFailed(name), { type: 'error' })
    } finally {
      setIsWorking(false)
    }
  }
  return (
    <Button
      look="outlined"
      icon={Camera}
      isWorking={isWorking}
      onClick={() => void turnOn()}
      {...marked('deviceList_onDemand', { value: name })}
    >
      {texts.camerasOnDemand}
    </Button>
  )
}
