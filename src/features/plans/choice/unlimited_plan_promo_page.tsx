import { Camera, Images, PiggyBank, Zap } from 'lucide-react'
import { getLowestCameraPrice } from '../../../domain/plans/additional_camera_price'
import { getVideoOnDemandPrice } from '../../../domain/plans/receipt'
import { useDependency, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { has4KVideo } from '../../../models/camera/device_kind'
import text from '../../../theme/text.module.css'
import { formatMoney } from '../../../utils/money'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { Icon, type IconComponent } from '../../../widgets/icons/icon'
import { Button } from '../../../widgets/touch/button'
import { PlanAnalytics } from '../analytics/plan_analytics'
import { availablePlansRoute, type PlanPurchasePageResult, type UnlimitedPlanPromoPageArgs } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import styles from './unlimited_plan_promo_page.module.css'

/** Shows the benefits of the unlimited plan to a user who is about to leave it. */
export default function UnlimitedPlanPromoPage({
  argument: { card, plans },
  close,
}: PageProps<UnlimitedPlanPromoPageArgs, PlanPurchasePageResult>) {
  const router = useRouter()
  const analytics = useDependency(PlanAnalytics)
  const lowest = getLowestCameraPrice(card)
  const { photos, onDemand, onDemand4K, videoOnDemand, rates, saving } = texts.unlimitedPromo
  const requests = has4KVideo(plans.camera.model) ? onDemand4K : onDemand
  const videoPrice = getVideoOnDemandPrice(card)
  const keep = () => {
    analytics.trackReminder('Keep This Plan', card)
    close()
  }
  const openPlans = async () => {
    analytics.trackReminder('Continue to Switch', card)
    const result = await router.push(availablePlansRoute, plans)
    if (!result) analytics.trackReminder('Continue to Switch_Back', card)
    close(result)
  }
  return (
    <PageFrame
      title={card.displayName}
      isName
      content="reads"
      bottom={
        <>
          <Button look="filled" onClick={keep}>
            {texts.unlimitedPromo.keep}
          </Button>
          <Button onClick={() => void openPlans()}>{texts.unlimitedPromo.goOn}</Button>
        </>
      }
    >
      <p className={`${styles.about} ${text.bodyLarge}`}>{texts.unlimitedPromo.about}</p>
      <ul className={styles.benefits}>
        <Benefit icon={Images} {...photos} />
        <Benefit
          icon={Zap}
          title={requests.title}
          about={
            videoPrice === undefined
              ? requests.about
              : `${requests.about} ${videoOnDemand(formatMoney(videoPrice, card.currencyCode))}`
          }
        />
        {lowest !== undefined && (
          <Benefit icon={Camera} title={rates.title} about={rates.about(formatMoney(lowest, card.currencyCode))} />
        )}
        <Benefit icon={PiggyBank} {...saving} />
      </ul>
    </PageFrame>
  )
}

interface BenefitProps {
  readonly icon: IconComponent
  readonly title: string
  readonly about: string
}

function Benefit({ icon, title, about }: BenefitProps) {
  return (
    <li>
      <Icon of={icon} />
      <span>
        <span className={text.bodyLarge}>{title}</span>
        <span className={`${styles.second} ${text.bodyMedium}`}>{about}</span>
      </span>
    </li>
  )
}
