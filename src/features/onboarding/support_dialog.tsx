import { Mail, Phone } from 'lucide-react'
import { ContactInfo } from '../../domain/session/contact_info'
import { commonTexts } from '../../kernel/common_texts'
import { type DialogProps, Feedback } from '../../kernel/feedback'
import { useInstance } from '../../kernel/page_context'
import text from '../../theme/text.module.css'
import { DialogTextButton, PlainDialog } from '../../widgets/frames/dialog_frames'
import { Icon } from '../../widgets/icons/icon'
import type { SupportStep } from './onboarding_events'
import { onboardingTexts as texts } from './onboarding_texts'
import styles from './support_dialog.module.css'

/** Both ways to support, with what to dial or write to: not every phone opens them by itself. Gives the one taken. */
function SupportDialog({ close }: DialogProps<void, SupportStep>) {
  const { phone, supportPhoneUri, email, mainEmailUri } = ContactInfo
  const ways = [
    { icon: Phone, label: texts.supportCall, value: phone, href: supportPhoneUri, step: '_Call' },
    { icon: Mail, label: texts.supportEmail, value: email, href: mainEmailUri, step: '_Email' },
  ] as const
  return (
    <PlainDialog
      title={texts.supportTitle}
      actions={<DialogTextButton label={commonTexts.actionCancel} onPressed={() => close()} />}
    >
      {ways.map(({ icon, label, value, href, step }) => (
        <a key={href} className={`${styles.way} ${text.bodyLarge}`} href={href} onClick={() => close(step)}>
          <Icon of={icon} />
          <span>
            {label}
            <span className={text.bodyMedium}>{value}</span>
          </span>
        </a>
      ))}
    </PlainDialog>
  )
}

/** Opens it. `onStep` hears of it, and then of what the user does there. */
export function useSupport(): (onStep: (step: SupportStep) => void) => Promise<void> {
  const feedback = useInstance(Feedback)
  return async onStep => {
    onStep('')
    onStep((await feedback.dialog(SupportDialog, undefined)) ?? '_Cancel')
  }
}
