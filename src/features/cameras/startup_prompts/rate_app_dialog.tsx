import { Dialog } from '@base-ui/react/dialog'
import type { DialogProps } from '../../../kernel/feedback'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import text from '../../../theme/text.module.css'
import { Button } from '../../../widgets/touch/button'
import styles from './rate_app_dialog.module.css'
import { rateAppTexts as texts } from './rate_app_texts'
import { FiveStarRatingIllustration } from './startup_prompt_illustrations'

export type RateAppAnswer = 'rate' | 'feedback'

/** Asks for a rating or for feedback. Closing the dialog without an answer means "not now". */
export function RateAppDialog({ close }: DialogProps<void, RateAppAnswer>) {
  return (
    <div className={styles.card} {...getTestIdAttributes('rateApp_screen')}>
      <FiveStarRatingIllustration />
      <div className={styles.answers}>
        <Dialog.Title className={`${styles.title} ${text.titleLarge}`}>{texts.rateTitle}</Dialog.Title>
        <Button look="filled" onClick={() => close('rate')}>
          {texts.ratePositive}
        </Button>
        <Button look="outlined" onClick={() => close('feedback')}>
          {texts.rateNegative}
        </Button>
        <Button onClick={() => close()}>{texts.rateIgnore}</Button>
      </div>
    </div>
  )
}
