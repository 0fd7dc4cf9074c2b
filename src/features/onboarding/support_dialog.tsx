import { Mail, Phone } from 'lucide-react'
import { AppConfig } from '../../kernel/app_config'
import { commonTexts } from '../../kernel/common_texts'
import type { DialogProps } from '../../kernel/feedback'
import { settings } from '../../kernel/settings'
import text from '../../theme/text.module.css'
import { DialogTextButton, PlainDialog } from '../../widgets/frames/dialog_frames'
import { Icon } from '../../widgets/icons/icon'
import { onboardingTexts as texts } from './onboarding_texts'
import styles from './support_dialog.module.css'

/** Both ways to support, with what to dial or write to: not every phone opens them by itself. */
export function SupportDialog({ close }: DialogProps) {
  const { phone, email } = settings.support[AppConfig.userRegion]
  const ways = [
    { icon: Phone, label: texts.supportCall, value: phone, href: `tel:${phone.replaceAll('-', '')}` },
    { icon: Mail, label: texts.supportEmail, value: email, href: `mailto:${email}` },
  ]
  return (
    <PlainDialog
      title={texts.supportTitle}
      actions={<DialogTextButton label={commonTexts.actionClose} onPressed={() => close()} />}
    >
      {ways.map(({ icon, label, value, href }) => (
        <a key={href} className={`${styles.way} ${text.bodyLarge}`} href={href} onClick={() => close()}>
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
