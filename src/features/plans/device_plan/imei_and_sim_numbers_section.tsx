import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import text from '../../../theme/text.module.css'
import { allowLineBreaksInLongNumber } from '../../../widgets/frames/breakable_text'
import facts from '../choice/plan_info.module.css'
import { plansTexts as texts } from '../plans_texts'

/** Shows the IMEI and the SIM card numbers, which the support team may ask for. */
export function ImeiAndSimNumbersSection({ camera: { imei, simCards = [] } }: { readonly camera: AppCameraModel }) {
  const used = simCards.filter(({ isInUse }) => isInUse)
  return (
    <dl className={`${facts.facts} ${text.bodyMedium}`}>
      <dt>{texts.imei}</dt>
      <dd>{imei ? allowLineBreaksInLongNumber(imei) : texts.unknownNumber}</dd>
      {used.map(({ iccid }, at) => [
        <dt key={`${iccid}_name`}>{texts.iccid(used.length > 1 ? at + 1 : undefined)}</dt>,
        <dd key={iccid}>{allowLineBreaksInLongNumber(iccid)}</dd>,
      ])}
    </dl>
  )
}
