import { BatteryFull, Info, Lightbulb, Plug, RadioTower, SolarPanel, ToggleRight, Wheat, Wrench } from 'lucide-react'
import { commonTexts } from '../../../kernel/common_texts'
import { type DialogProps, Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import { deviceTypeOf, hasInternalStorage } from '../../../models/camera/device_kind'
import type { Model } from '../../../models/camera/product_model_and_device_type'
import text from '../../../theme/text.module.css'
import { DialogTextButton, PlainDialog } from '../../../widgets/frames/dialog_frames'
import { SdCardIcon } from '../../../widgets/icons/device_icons'
import { Icon, type IconComponent } from '../../../widgets/icons/icon'
import { DeviceOnboardingAnalyticsUseCase } from '../onboarding_analytics'
import { onboardingTexts } from '../onboarding_texts'
import styles from './pre_activation_checklist.module.css'

const { preparations: texts, explained, batteryTip } = onboardingTexts.activation

type Preparation = readonly [key: keyof typeof texts, icon: IconComponent]
type Explained = keyof typeof explained

const isExplained = (key: keyof typeof texts): key is Explained => key in explained

const analyticsNames: Readonly<Record<Explained, string>> = {
  battery: 'Battery',
  antenna: 'Insert Antenna',
  card: 'Insert SD Card',
  power: 'Power On Camera',
}

interface PreActivationChecklistProps {
  readonly model: Model
  /**
   * Whether the list is shown again because the device hasn't connected in time. If so, the list also mentions the
   * power switch.
   */
  readonly isAgain?: boolean
}

/** What the user has to do before switching the device on. A tap on an item explains it. */
export function PreActivationChecklist({ model, isAgain = false }: PreActivationChecklistProps) {
  const feedback = useDependency(Feedback)
  const analytics = useDependency(DeviceOnboardingAnalyticsUseCase)
  const explain = (key: Explained) => {
    if (isAgain) analytics.track('hintShown', { Info: analyticsNames[key] })
    void feedback.dialog(PreparationDialog, key)
  }
  return (
    <ul className={`${styles.preparations} ${text.bodyLarge}`}>
      {preparationsOf(model, isAgain).map(([key, icon]) => (
        <li key={key}>
          {isExplained(key) ? (
            <button type="button" className={styles.line} onClick={() => explain(key)}>
              <Icon of={icon} />
              {texts[key]}
              <Icon of={Info} className={styles.more} />
            </button>
          ) : (
            <span className={styles.line}>
              <Icon of={icon} />
              {texts[key]}
            </span>
          )}
        </li>
      ))}
    </ul>
  )
}

function preparationsOf(model: Model, isAgain: boolean): readonly Preparation[] {
  switch (deviceTypeOf(model)) {
    case 'weatherStation':
      return [['solarPanel', SolarPanel]]
    case 'feeder':
      return [
        ['feeder', Wrench],
        ['feederPower', Plug],
        ['hopper', Wheat],
      ]
    case 'camera': {
      const card: readonly Preparation[] = hasInternalStorage(model) ? [] : [['card', SdCardIcon]]
      const power: readonly Preparation[] = isAgain ? [['power', ToggleRight]] : []
      return [['battery', BatteryFull], ['antenna', RadioTower], ...card, ...power]
    }
  }
}

function PreparationDialog({ argument: key, close }: DialogProps<Explained>) {
  return (
    <PlainDialog
      title={texts[key]}
      actions={<DialogTextButton label={commonTexts.actionOk} onPressed={() => close()} />}
    >
      {explained[key]}
      {key === 'battery' && (
        <p className={styles.tip}>
          <Icon of={Lightbulb} size={20} />
          {batteryTip}
        </p>
      )}
    </PlainDialog>
  )
}
