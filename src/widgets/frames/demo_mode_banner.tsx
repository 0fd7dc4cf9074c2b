import { useState } from 'react'
import { AppLogger } from '../../diagnostics/app_logger'
import { SpecialModeUseCase } from '../../domain/session/demo_mode/special_mode_use_case'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { defineTexts } from '../../kernel/texts'
import text from '../../theme/text.module.css'
import { Button } from '../touch/button'
import styles from './app_bar.module.css'

const texts = defineTexts({
  modeBannerDemoModeTitle: 'You’re in the demo',
  accountLogOut: 'Leave demo',
})

/** Banner of the demo mode, with a button to leave it. Renders nothing outside the demo. */
export function ModeBanner() {
  const specialMode = useDependency(SpecialModeUseCase)
  const mode = useObservableValue(specialMode.mode)
  const [isLeaving, setIsLeaving] = useState(false)
  if (mode === 'none') return null

  const leave = async () => {
    setIsLeaving(true)
    try {
      await specialMode.exitDemoMode()
    } catch (error) {
      AppLogger.e('Fails during an action started using the bottom banner', error)
    }
    setIsLeaving(false)
  }
  return (
    <div className={styles.banner} role="status">
      <span className={text.bodyMedium}>{texts.modeBannerDemoModeTitle}</span>
      <Button isWorking={isLeaving} onClick={() => void leave()}>
        {texts.accountLogOut}
      </Button>
    </div>
  )
}
