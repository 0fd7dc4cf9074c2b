import { CameraOff } from 'lucide-react'
import { useState } from 'react'
import { Feedback } from '../../../kernel/feedback'
import { useInstance, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import type { CameraModel } from '../../../models/camera/camera_model'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { QuestionDialog } from '../../../widgets/frames/question_dialog'
import { LinkRow } from '../../../widgets/setting_rows/link_row'
import { PlaceholderWidget, tryAgain } from '../../../widgets/states/state_views'
import { activationRoute, type ReplaceableArgs } from '../onboarding_routes'
import { onboardingTexts } from '../onboarding_texts'
import { OnboardingWay } from '../onboarding_way'

const texts = onboardingTexts.replace

/** The old device that a new one takes over from. */
export default function ReplaceDevicePage({
  argument: { activation, replaceableDevices },
}: PageProps<ReplaceableArgs>) {
  const router = useRouter()
  const feedback = useInstance(Feedback)
  const way = useInstance(OnboardingWay)
  const [devices, setDevices] = useState(replaceableDevices)
  const choose = async (old: CameraModel) => {
    const question = { title: texts.mismatch, message: texts.mismatchMessage, action: texts.action }
    if (old.deviceModel !== activation.model && !(await feedback.dialog(QuestionDialog, question))) return
    const { physicalDeviceIdentifier, deviceModel: model, name } = old
    router.replace(activationRoute, {
      activation: { ...activation, replaced: { physicalDeviceIdentifier, model, name } },
    })
  }
  const reload = async () => {
    try {
      setDevices(await feedback.whileLoading(way.getReplaceableDevices()))
    } catch (error) {
      feedback.showFailure(error, onboardingTexts.devicesFailed)
    }
  }
  return (
    <PageFrame title={texts.title}>
      {devices.length === 0 ? (
        <PlaceholderWidget image={CameraOff} title={texts.none} action={tryAgain(() => void reload())} />
      ) : (
        devices.map(device => (
          <LinkRow
            key={device.physicalDeviceIdentifier}
            name={device.name}
            hint={device.deviceType?.deviceTypeName}
            onOpen={() => void choose(device)}
          />
        ))
      )}
    </PageFrame>
  )
}
