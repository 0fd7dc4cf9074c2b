import { useEffect, useState } from 'react'
import { videosPerPackage } from '../../../domain/plans/automatic_media_purchases'
import { commonTexts } from '../../../kernel/common_texts'
import type { DialogProps } from '../../../kernel/feedback'
import { CheckBox } from '../../../widgets/fields/check_box'
import { DialogTextButton, PlainDialog } from '../../../widgets/frames/dialog_frames'
import { planLimitTexts as texts } from './plan_limit_texts'

interface Argument {
  /** Why the user has to pay for the video. */
  readonly reason: string
  /** Price of one video. */
  readonly price: string | undefined
  /**
   * Price of a package of videos. The dialog opens before the price is loaded, and adds the price afterwards. This
   * promise never rejects.
   */
  readonly packagePrice: Promise<string | 0 | undefined>
  readonly onToggle: () => void
}

interface Answer {
  readonly what: 'item' | 'package'
  readonly dontAskAgain: boolean
}

/** Offers to buy the requested video, which the plan doesn't include, or a package of videos. */
export function PurchaseDialog({ argument, close }: DialogProps<Argument, Answer>) {
  const { reason, price, packagePrice, onToggle } = argument
  const [shownPackagePrice, setShownPackagePrice] = useState<string>()
  useEffect(() => void packagePrice.then(price => setShownPackagePrice(price || undefined)), [packagePrice])
  const [dontAskAgain, setDontAskAgain] = useState(false)
  return (
    <PlainDialog
      title={texts.purchaseTitle}
      actions={
        <>
          <DialogTextButton label={commonTexts.actionCancel} onPressed={() => close()} />
          <DialogTextButton
            label={texts.purchaseActions.package(videosPerPackage)}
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
      {texts.purchaseMessage(reason, price, shownPackagePrice)}
    </PlainDialog>
  )
}
