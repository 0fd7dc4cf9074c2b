import { Fingerprint } from 'lucide-react'
import { useState } from 'react'
import { BiometryUseCase } from '../../domain/session/biometry_use_case'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import centered from '../../theme/centered_message.module.css'
import text from '../../theme/text.module.css'
import { PageFrame } from '../../widgets/frames/page_frame'
import { Icon } from '../../widgets/icons/icon'
import { Button } from '../../widgets/touch/button'
import { signInTexts as texts } from './sign_in_texts'

interface BiometricUnlockOfferProps {
  readonly title: string
  /**
   * Resolves when the user is signed in, which may take a while after a sign-up. Biometric unlocking is turned on only
   * then.
   */
  readonly signIn?: () => Promise<unknown>
  readonly onDone: (choice: 'enabled' | 'skipped') => void
}

/** Offers biometric unlocking of the app. */
export function BiometricUnlockOffer({ title, signIn, onDone }: BiometricUnlockOfferProps) {
  const biometry = useDependency(BiometryUseCase)
  const feedback = useDependency(Feedback)
  const [isAsking, setIsAsking] = useState(false)
  const enable = async () => {
    feedback.clearMessage()
    setIsAsking(true)
    const result = await biometry.turnOn(signIn?.()).catch(() => 'refused' as const)
    setIsAsking(false)
    if (result === 'refused') return feedback.showMessage(texts.biometryNotEnabled, { type: 'error', staticText: true })
    if (result === 'missing') feedback.showMessage(texts.biometryMissing, { staticText: true })
    if (result === 'full') feedback.showMessage(texts.biometryPhoneFull, { staticText: true })
    onDone(result === 'done' ? 'enabled' : 'skipped')
  }
  return (
    <PageFrame
      title={title}
      hasBack={false}
      bottom={
        <>
          <Button look="filled" isWorking={isAsking} onClick={() => void enable()}>
            {texts.actionEnable}
          </Button>
          <Button disabled={isAsking} onClick={() => onDone('skipped')}>
            {texts.actionSkip}
          </Button>
        </>
      }
    >
      <div className={centered.message}>
        <Icon of={Fingerprint} size={48} />
        <h2 className={text.headlineSmall}>{texts.biometryType}</h2>
        <p className={text.bodyMedium}>{texts.biometryHint}</p>
      </div>
    </PageFrame>
  )
}
