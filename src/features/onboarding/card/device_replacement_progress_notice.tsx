import { X } from 'lucide-react'
import { useDependency, useRouter } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import text from '../../../theme/text.module.css'
import { Button, IconButton } from '../../../widgets/touch/button'
import { Spinner } from '../../../widgets/touch/spinner'
import { deviceReplacementProgressRoute } from '../onboarding_routes'
import { deviceCardSetupTexts as texts } from './device_card_setup_texts'
import styles from './device_replacement_progress_notice.module.css'
import { DeviceReplacementProgressStore } from './device_replacement_progress_store'

/** Shows above a device's card that data from the replaced device is being moved, or that this has failed. */
export default function DeviceReplacementProgressNotice({ camera }: { readonly camera: AppCameraModel }) {
  const router = useRouter()
  const progressStore = useDependency(DeviceReplacementProgressStore)
  useObservableValue(progressStore.records)
  const hasFailed = progressStore.noticeOf(camera) === 'failed'
  return (
    <div className={styles.strip} data-failed={hasFailed}>
      {!hasFailed && <Spinner size={16} isImmediate />}
      <span className={text.bodyMedium}>{hasFailed ? texts.importFailed : texts.transferringData}</span>
      <Button onClick={() => void router.push(deviceReplacementProgressRoute, { cameraId: camera.id })}>
        {texts.view}
      </Button>
      {hasFailed && <IconButton icon={X} aria-label={texts.dismiss} onClick={() => progressStore.dismiss(camera)} />}
    </div>
  )
}
