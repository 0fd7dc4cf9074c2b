import { CreditCard } from 'lucide-react'
import { commonTexts } from '../../../kernel/common_texts'
import type { PageProps } from '../../../kernel/route'
import { Icon } from '../../../widgets/icons/icon'
import { PaymentCardLabel } from '../../../widgets/payment/payment_card_label'
import type { PaymentErrorPageArgs, PaymentErrorPageResult } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import { RadialGradientErrorWidget } from '../radial_gradient_error_widget'
import styles from './receipt.module.css'

/** Shown when the bank has refused a payment card. The user can try again or change the card. */
export default function PaymentErrorPage({
  argument: { card },
  close,
}: PageProps<PaymentErrorPageArgs, PaymentErrorPageResult>) {
  return (
    <RadialGradientErrorWidget
      header={<Icon of={CreditCard} size={48} />}
      title={texts.cardRefused.title}
      message={texts.cardRefused.message}
      card={
        card && (
          <div className={styles.refused}>
            <PaymentCardLabel card={card} />
          </div>
        )
      }
      primaryAction={{ label: texts.cardRefused.action, onTap: () => close('paymentUpdate') }}
      secondaryAction={{ label: commonTexts.actionTryAgain, onTap: () => close('tryAgain') }}
      tertiaryAction={{ label: commonTexts.actionClose, onTap: () => close() }}
    />
  )
}
