import { useEffect } from 'react'
import { BiometryUseCase } from '../../domain/session/biometry_use_case'
import { useDependency } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import { BiometricUnlockOffer } from './biometric_unlock_offer'
import { signInTexts as texts } from './sign_in_texts'

/** Offers biometric unlocking. Opens automatically after a sign-in, at most once a day. */
export default function BiometricSettingsPage({ close }: PageProps) {
  const biometry = useDependency(BiometryUseCase)
  useEffect(() => void biometry.markAsAsked(), [biometry])
  return <BiometricUnlockOffer title={texts.biometryLoginButton} onDone={() => close()} />
}
