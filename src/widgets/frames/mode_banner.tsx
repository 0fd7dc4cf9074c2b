import { useState } from 'react'
import { AppLogger } from '../../diagnostics/app_logger'
import { SpecialModeUseCase } from '../../domain/session/special_mode_use_case'
import { Feedback } from '../../kernel/feedback'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import { defineTexts } from '../../kernel/texts'
import text from '../../theme/text.module.css'
import { Button } from '../touch/button'
import styles from './app_bar.module.css'

const texts = defineTexts({
  modeBannerDemoModeTitle: 'You’re in the demo',
  accountLogOut: 'Leave demo',
  modeBannerOfflineModeTitle: 'You’re offline',
  modeBannerSwitchToOnlineAction: 'Go online',
  modeBannerSwitchToOnlineError: 'There’s still no connection.',
})

/** Says that the app isn't as usual, and offers the way out. Nothing is seen of it otherwise. */
export function ModeBanner() {
  const specialMode = useInstance(SpecialModeUseCase)
  const feedback = useInstance(Feedback)
  const mode = useValue(specialMode.mode)
  const [isLeaving, setIsLeaving] = useState(false)
  if (mode === 'none') return null

  const leave = async () => {
    setIsLeaving(true)
    try {
      const result = await specialMode.executeSpecialModeAction()
      if (result === 'noConnection') feedback.showMessage(texts.modeBannerSwitchToOnlineError, { type: 'error' })
    } catch (error) {
      AppLogger.e('Fails during an action started using the bottom banner', error)
    }
    setIsLeaving(false)
  }
  return (
    <div className={styles.banner} data-mode={mode} role="status">
      <span className={text.bodyMedium}>
        {mode === 'demo' ? texts.modeBannerDemoModeTitle : texts.modeBannerOfflineModeTitle}
      </span>
      <Button isWorking={isLeaving} onClick={() => void leave()}>
        {mode === 'demo' ? texts.accountLogOut : texts.modeBannerSwitchToOnlineAction}
      </Button>
    </div>
  )
}
