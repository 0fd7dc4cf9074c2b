import { useEffect, useState } from 'react'
import { packageSize } from '../../../domain/plans/beyond_plan'
import { commonTexts } from '../../../kernel/common_texts'
import type { DialogProps } from '../../../kernel/feedback'
import { CheckBox } from '../../../widgets/fields/check_box'
import { DialogTextButton, PlainDialog } from '../../../widgets/frames/dialog_frames'
import { beyondPlanTexts as texts } from './beyond_plan_texts'

interface Argument {
  /** Of one video. */
  readonly price: string | undefined
  /** Takes longer to load: it is added when it arrives. Never rejects. */
  readonly packagePrice: Promise<string | 0 | undefined>
  readonly onToggle: () => void
}

interface Answer {
  readonly what: 'item' | 'package'
  readonly dontAskAgain: boolean
}

/** Offers videos beyond the plan: this one, or a package. */
export function PurchaseDialog({ argument: { price, packagePrice, onToggle }, close }: DialogProps<Argument, Answer>) {
  const [shownPackagePrice, setShownPackagePrice] = useState<string>()
  useEffect(() => void packagePrice.then(known => setShownPackagePrice(known || undefined)), [packagePrice])
  const [dontAskAgain, setDontAskAgain] = useState(false)
  return (
    <PlainDialog
      title={texts.purchaseTitle}
      actions={
        <>
          <DialogTextButton label={commonTexts.actionCancel} onPressed={() => close()} />
          <DialogTextButton
            label={texts.purchaseActions.package(packageSize)}
            onPressed={() => close({ what: 'package', dontAskAgain })}
          />
          <DialogTextButton
            label={texts.purchaseActions.one_video}
            onPressed={() => close({ what: 'item', dontAskAgain })}
          />
        </>
      }
      check={
        <CheckBox
          label={texts.doNotAskAgain}
          isOn={dontAskAgain}
          onChange={isOn => {
            setDontAskAgain(isOn)
            onToggle()
          }}
        />
      }
    >
      {texts.purchaseMessage(price, shownPackagePrice)}
    </PlainDialog>
  )
}
