import { useEffect } from 'react'
import { LaunchScreen } from '../../platform/launch_screen'
import { ModeBanner } from '../../widgets/mode_banner'

export default function CamerasPage() {
  useEffect(() => LaunchScreen.release(), [])
  return (
    <main>
      <ModeBanner />
      <h1>Cameras</h1>
    </main>
  )
}
