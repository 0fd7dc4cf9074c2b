import { TriangleAlert } from 'lucide-react'
import { commonTexts } from '../../../kernel/common_texts'
import type { DialogProps } from '../../../kernel/feedback'
import { DialogTextButton, FrostedGlassDialog } from '../../../widgets/frames/dialog_frames'
import { Icon } from '../../../widgets/icons/icon'
import { plansTexts as texts } from '../plans_texts'
import styles from './add_payment_card_prompt_dialog.module.css'

interface CardQuestion {
  readonly title: string
  readonly message: string
  readonly action: string
}

/** Asks the user to add or replace a payment card. Only used if the feature flag `newOnboardingFlow` is on. */
export function AddPaymentCardPromptDialog({
  argument: { title, message, action },
  close,
}: DialogProps<CardQuestion, boolean>) {
  return (
    <FrostedGlassDialog
      title={title}
      actions={
        <>
          <DialogTextButton label={commonTexts.actionCancel} onPressed={() => close(false)} />
          <DialogTextButton label={action} onPressed={() => close(true)} />
        </>
      }
    >
      {message}
      <p className={styles.warning}>
        <Icon of={TriangleAlert} size={20} />
        {texts.cardExpiryWarning}
      </p>
    </FrostedGlassDialog>
  )
}
