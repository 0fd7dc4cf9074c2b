import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import text from '../../../theme/text.module.css'
import { allowLineBreaksInLongNumber } from '../../../widgets/frames/breakable_text'
import styles from '../choice/plan_info.module.css'
import { plansTexts as texts } from '../plans_texts'

/** Shows the IMEI and the SIM card numbers, which the support team may ask for. */
export function ImeiAndSimNumbersSection({ camera: { imei, simCards = [] } }: { readonly camera: AppCameraModel }) {
  const used = simCards.filter(({ isInUse }) => isInUse)
  return (
    <dl className={`${styles.facts} ${text.bodyMedium}`}>
      <div className={`${styles.row} ${styles.number}`}>
        <dt>{texts.imei}</dt>
        <dd>{imei ? allowLineBreaksInLongNumber(imei) : texts.unknownNumber}</dd>
      </div>
      {used.map(({ iccid }, at) => (
        <div key={iccid} className={`${styles.row} ${styles.number}`}>
          <dt>{texts.iccid(used.length > 1 ? at + 1 : undefined)}</dt>
          <dd>{allowLineBreaksInLongNumber(iccid)}</dd>
        </div>
      ))}
    </dl>
  )
}
