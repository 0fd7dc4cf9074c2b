import { Mail, Phone } from 'lucide-react'
import { ContactInfo } from '../../domain/session/contact_info'
import { commonTexts } from '../../kernel/common_texts'
import { type DialogProps, Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import text from '../../theme/text.module.css'
import { DialogTextButton, PlainDialog } from '../../widgets/frames/dialog_frames'
import { Icon } from '../../widgets/icons/icon'
import type { SupportDialogEventNameSuffix } from './onboarding_events'
import { onboardingTexts as texts } from './onboarding_texts'
import styles from './support_dialog.module.css'

/**
 * Shows the phone number and email address of the support team as text, since links to them don't work on every phone.
 * The result tells which of the two the user has tapped.
 */
function SupportDialog({ close }: DialogProps<void, SupportDialogEventNameSuffix>) {
  const { phone, supportPhoneUri, email, mainEmailUri } = ContactInfo
  const contacts = [
    { icon: Phone, label: texts.supportCall, value: phone, href: supportPhoneUri, step: '_Call' },
    { icon: Mail, label: texts.supportEmail, value: email, href: mainEmailUri, step: '_Email' },
  ] as const
  return (
    <PlainDialog
      title={texts.supportTitle}
      actions={<DialogTextButton label={commonTexts.actionCancel} onPressed={() => close()} />}
    >
      {contacts.map(({ icon, label, value, href, step }) => (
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

/**
 * Returns a function that opens the support dialog. `onStep` is called when the dialog opens, and again when the user
 * taps something in it.
 */
export function useSupportDialog(): (onStep: (step: SupportDialogEventNameSuffix) => void) => Promise<void> {
  const feedback = useDependency(Feedback)
  return async onStep => {
    onStep('')
    onStep((await feedback.dialog(SupportDialog, undefined)) ?? '_Cancel')
  }
}
