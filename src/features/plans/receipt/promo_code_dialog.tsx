import { useState } from 'react'
import { getPromoCodeErrorCode } from '../../../domain/plans/plan_errors'
import { commonTexts } from '../../../kernel/common_texts'
import type { DialogProps } from '../../../kernel/feedback'
import type { PromoCodeModel } from '../../../models/plans/promo_code_model'
import { TextField } from '../../../widgets/fields/text_field'
import { PlainDialog } from '../../../widgets/frames/dialog_frames'
import { useIsOffline } from '../../../widgets/states/placeholders_and_shimmering_skeletons'
import { Button } from '../../../widgets/touch/button'
import { plansTexts as texts } from '../plans_texts'
import styles from './promo_code_dialog.module.css'

interface PromoCodeDialogArgs {
  /** Rejects if the code isn't valid. */
  readonly validate: (code: string) => Promise<PromoCodeModel>
  readonly onRefused?: () => void
}

/**
 * The result of the dialog. `code` is a promo code that reduces the current payment. `later` is the entered text if
 * the promo code is valid, but only reduces a later payment.
 */
type PromoCodeResult = { readonly code: PromoCodeModel } | { readonly later: string }

/**
 * Lets the user enter a promo code and checks it. An error is shown below the field, where the code can be corrected.
 */
export function PromoCodeDialog({ argument, close }: DialogProps<PromoCodeDialogArgs, PromoCodeResult>) {
  const [typed, setTyped] = useState('')
  const [error, setError] = useState<string>()
  const [isChecking, setIsChecking] = useState(false)
  const isOffline = useIsOffline()
  const code = typed.trim().toUpperCase()
  const check = async () => {
    if (!code || isChecking) return
    setIsChecking(true)
    try {
      close({ code: await argument.validate(code) })
    } catch (failure) {
      const reason = getPromoCodeErrorCode(failure)
      if (reason === 'delayedApplying') close({ later: code })
      else {
        argument.onRefused?.()
        setError(
          reason ? texts.promoCodeError[reason] : isOffline ? commonTexts.noInternetConnectionError : texts.noAnswer,
        )
      }
      setIsChecking(false)
    }
  }
  return (
    <form
      className={styles.form}
      onSubmit={event => {
        event.preventDefault()
        void check()
      }}
    >
      <PlainDialog
        title={texts.addPromoCode}
        place="top"
        actions={
          <>
            <Button onClick={() => close()}>{commonTexts.actionCancel}</Button>
            <Button type="submit" disabled={!code} isWorking={isChecking}>
              {texts.actionApply}
            </Button>
          </>
        }
      >
        <TextField
          label={texts.promoCode}
          value={typed}
          autoFocus
          autoCapitalize="characters"
          autoComplete="off"
          spellCheck={false}
          enterKeyHint="done"
          readOnly={isChecking}
          error={error}
          onValue={value => {
            setError(undefined)
            setTyped(value)
          }}
        />
      </PlainDialog>
    </form>
  )
}
