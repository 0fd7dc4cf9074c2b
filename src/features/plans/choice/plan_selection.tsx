/*
 * Supplies the parts of a screen for changing a plan: a row of plans to pick from, the details of
 * the picked plan, and a button for those who would rather pause or remove the device. The chosen
 * card is owned by the parent, which gets taps through `onChoose` and passes the card back in. The
 * button works on its own: it opens a sheet, waits for the answer and then runs the matching plan
 * action. Texts and details depend on the device type, and only cameras get the table of limits.
 */
import { Check, PauseCircle, Trash2 } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { canSelectPlan, getPlanCardBadge, isCurrentPlan } from '../../../domain/plans/offered_plans'
import { getPlanCardPriceText } from '../../../domain/plans/price_texts'
import type { DialogProps } from '../../../kernel/feedback'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import {
  displayPrice,
  getPlanVatAmount,
  isSamePlanAndDuration,
  monthsByPlanDuration,
  type PlanCardModel,
} from '../../../models/plans/plan_card'
import text from '../../../theme/text.module.css'
import { formatMoney } from '../../../utils/money'
import { useDialogAccessibleName } from '../../../widgets/frames/dialog_accessible_name'
import { Icon } from '../../../widgets/icons/icon'
import { LinkRow } from '../../../widgets/setting_rows/link_row'
import { SlideUpSwitcher } from '../../../widgets/states/slide_up_switcher'
import { Button } from '../../../widgets/touch/button'
import { PlanAnalytics } from '../analytics/plan_analytics'
import { usePlanActions } from '../device_plan/use_plan_actions'
import { plansTexts as texts } from '../plans_texts'
import { PlanLimitsAndPrices } from './plan_limits_and_prices'
import styles from './plan_selection.module.css'

interface PlanDetailsProps {
  readonly card: PlanCardModel
  readonly camera: AppCameraModel
  readonly currentPlan: CameraPlanModel | undefined
}

/** Details of the plan that is selected in the `PlanSelector`. */
export function PlanDetails({ card, camera, currentPlan }: PlanDetailsProps) {
  const kind = deviceTypeOf(camera.model)
  // Can be a number, which is shown as savings, or another truthy value, which marks the plan as
  // the most chosen. The label's element is rendered even when this is undefined, with
  // `data-empty` set for the styles.
  const highlight = getPlanCardBadge(card, currentPlan, kind === 'camera')
  const vat = getPlanVatAmount(card)
  const priceText = getPlanCardPriceText(card)
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: lets keyboard users scroll it
    <section className={styles.full} aria-label={card.displayName} tabIndex={0}>
      <header>
        <span className={`${styles.highlight} ${text.labelMedium}`} data-empty={highlight === undefined}>
          {typeof highlight === 'number' ? texts.saves(highlight) : highlight && texts.mostChosen}
        </span>
        <h2 className={text.headlineSmall}>{card.displayName}</h2>
        <p className={text.titleMedium}>
          <SlideUpSwitcher of={priceText}>{priceText}</SlideUpSwitcher>
        </p>
        {vat !== undefined && (
          <p className={text.bodySmall}>{texts.vatIncluded(formatMoney(vat, card.currencyCode))}</p>
        )}
      </header>
      {kind === 'camera' ? (
        <PlanLimitsAndPrices card={card} model={camera.model} />
      ) : (
        <ul className={styles.features}>
          {Object.values(texts.features[kind]).map(feature => (
            <li key={feature} className={text.bodyLarge}>
              <Icon of={Check} size={20} />
              {feature}
            </li>
          ))}
        </ul>
      )}
    </section>
  )
}

interface PlanSelectorProps {
  readonly cards: readonly PlanCardModel[]
  readonly chosen: PlanCardModel
  /**
   * Only used to label the option that the device already has. The selection itself follows
   * `chosen`.
   */
  readonly currentPlan: CameraPlanModel | undefined
  /** Shows monthly and annual billing together, as for feeders. */
  readonly hasAllPeriods: boolean
  readonly onChoose: (card: PlanCardModel) => void
}

/** A horizontal list of plans to select from. */
export function PlanSelector({ cards, chosen, currentPlan, hasAllPeriods, onChoose }: PlanSelectorProps) {
  const row = useRef<HTMLDivElement>(null)
  // The effect depends on these two values instead of the card, so a new object for the same plan
  // and duration doesn't scroll the list again.
  const { id, duration } = chosen
  // biome-ignore lint/correctness/useExhaustiveDependencies: the newly selected plan may be outside the screen
  useEffect(() => {
    // Effects run after React has updated the page, so the attribute already marks the new choice.
    // With 'nearest', an option that is fully visible doesn't move.
    row.current?.querySelector('[data-chosen="true"]')?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [id, duration])
  // Filtering first creates a new array, so sorting doesn't reorder the parent's cards. Shorter
  // durations come first, and plans of equal duration keep their given order because the sort is
  // stable. With all periods shown, options are named by duration instead of plan, and without
  // them only cards with the chosen duration remain.
  return (
    <div ref={row} className={styles.selector} role="radiogroup" aria-label={texts.choiceTitle}>
      {cards
        .filter(card => hasAllPeriods || card.duration === duration)
        .sort((one, other) => monthsByPlanDuration[one.duration] - monthsByPlanDuration[other.duration])
        .map(card => {
          // Compares plan and duration, not object identity, so the option stays selected if the
          // cards are created anew. One plan can appear with two durations, which is why the key
          // contains both as well.
          const isChosen = isSamePlanAndDuration(card, chosen)
          return (
            <label
              key={`${card.id} ${card.duration}`}
              className={styles.option}
              data-chosen={isChosen}
              data-closed={!canSelectPlan(card)}
              data-testid={`plan_${card.id}_${card.duration}`}
            >
              <input
                type="radio"
                name="plan"
                checked={isChosen}
                disabled={!canSelectPlan(card)}
                onChange={() => onChoose(card)}
              />
              <span className={text.titleSmall}>{hasAllPeriods ? texts[card.duration] : card.displayName}</span>
              <span className={text.bodyMedium}>{formatMoney(displayPrice(card), card.currencyCode)}</span>
              {isCurrentPlan(card, currentPlan) && (
                <span className={`${styles.present} ${text.labelMedium}`}>{texts.presentPlan}</span>
              )}
            </label>
          )
        })}
    </div>
  )
}

interface PausePlanOrRemoveDeviceButtonProps {
  readonly camera: AppCameraModel
  readonly plan: CameraPlanModel
  /**
   * Called only after a successful pause, not after removing the device or dismissing the sheet.
   */
  readonly onDone: () => void
}

/** Offers to pause the plan or remove the device instead of changing the plan. */
export function PausePlanOrRemoveDeviceButton({ camera, plan, onDone }: PausePlanOrRemoveDeviceButtonProps) {
  const feedback = useDependency(Feedback)
  const analytics = useDependency(PlanAnalytics)
  const actions = usePlanActions(camera, plan)
  // Waits for the sheet to close before it acts, so the pause or removal doesn't start while the
  // options are still open. If the sheet closes without a choice, neither branch runs.
  const open = async () => {
    analytics.track('Change Plan_Other Options', camera)
    // Whether pausing is offered is decided when the sheet opens: the plan has to be running and
    // must not be on trial. Removing the device is offered in either case.
    const choice = await feedback.sheet(OtherOptionsSheet, {
      camera,
      canPause: actions.isRunning && !actions.isOnTrial,
    })
    if (choice === 'remove') await actions.remove()
    else if (choice === 'pause' && (await actions.pause())) onDone()
  }
  return <Button onClick={() => void open()}>{texts.otherOptions}</Button>
}

interface OtherOptionsArgs {
  readonly camera: AppCameraModel
  readonly canPause: boolean
}

/**
 * Only reports the choice through `close` and leaves the action to the button that opened it.
 * Without `canPause`, removal is the single option left.
 */
function OtherOptionsSheet({
  argument: { camera, canPause },
  close,
}: DialogProps<OtherOptionsArgs, 'pause' | 'remove'>) {
  useDialogAccessibleName(texts.otherOptions)
  // The hints are worded per device type, so a new type needs its own entries for both pausing and
  // removing.
  const kind = deviceTypeOf(camera.model)
  return (
    <div className={styles.sheet}>
      {canPause && (
        <LinkRow
          icon={PauseCircle}
          name={texts.pausePlan}
          hint={texts.pausePlanHint[kind]}
          onOpen={() => close('pause')}
        />
      )}
      <LinkRow
        icon={Trash2}
        name={texts.removeDevice}
        hint={texts.removeDeviceHint[kind]}
        onOpen={() => close('remove')}
      />
    </div>
  )
}
