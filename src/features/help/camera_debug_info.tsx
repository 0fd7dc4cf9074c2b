import type { AppCameraModel } from '../../models/camera/app_camera_model'
import text from '../../theme/text.module.css'
import styles from './help.module.css'

/** Shows details that the support asks for if a device doesn't work. */
export function CameraDebugInfo({ camera }: { readonly camera: AppCameraModel }) {
  return (
    <div className={`${styles.facts} ${text.bodySmall}`}>
      <span>id: {camera.id}</span>
      <span>Sim state: {camera.simState}</span>
      <span>Activation state: {camera.activationState}</span>
    </div>
  )
}
