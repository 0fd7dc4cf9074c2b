import { CardSim } from 'lucide-react'
import { useState } from 'react'
import { carrierNames } from '../../../domain/devices/settings/setting_names'
import { Feedback } from '../../../kernel/feedback'
import { useDependency, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import type { Carrier } from '../../../models/camera/sim_card'
import text from '../../../theme/text.module.css'
import { RadioRow } from '../../../widgets/fields/radio_and_checkbox_rows'
import { InstructionContent, InstructionIcon } from '../../../widgets/frames/instruction_content'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { Button } from '../../../widgets/touch/button'
import { DeviceOnboardingRouter } from '../device_onboarding_router'
import { DeviceOnboardingAnalyticsUseCase } from '../onboarding_analytics'
import { type ActivationPageResult, deviceActivationRoute, type SimCardChoicePageArgs } from '../onboarding_routes'
import { onboardingTexts } from '../onboarding_texts'
import styles from './sim_card_choice_page.module.css'

const texts = onboardingTexts.sim
const carriers = ['verizon', 'att'] as const satisfies readonly Carrier[]

/** Lets the user choose a SIM card, then explains how to insert it. */
export default function SimCardChoicePage({
  argument: { activation, currentCarrier },
}: PageProps<SimCardChoicePageArgs, ActivationPageResult>) {
  const router = useRouter()
  const onboardingRouter = useDependency(DeviceOnboardingRouter)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(DeviceOnboardingAnalyticsUseCase)
  const [carrier, setCarrier] = useState<Carrier>(currentCarrier === 'verizon' ? 'att' : 'verizon')
  const [step, setStep] = useState<'which' | 'remove' | 'insert'>('which')
  const [isWorking, setIsWorking] = useState(false)

  const next = async () => {
    if (step === 'which') {
      analytics.track('carrierChosen', { Carrier: carrierNames[carrier] })
      setStep(currentCarrier && currentCarrier !== carrier ? 'remove' : 'insert')
    } else if (step === 'remove') setStep('insert')
    else {
      analytics.track('simInserted', { Carrier: carrierNames[carrier] })
      const chosen = { ...activation, carrier }
      // If the device already had a SIM card, the user has already decided whether it replaces an old device. So
      // don't ask again.
      if (currentCarrier) return router.replace(deviceActivationRoute, { activation: chosen })
      feedback.clearMessage()
      setIsWorking(true)
      await onboardingRouter
        .openNextPage(chosen)
        .catch(error => feedback.showFailure(error, onboardingTexts.devicesFailed))
      setIsWorking(false)
    }
  }
  const other = carrierNames[carrier === 'att' ? 'verizon' : 'att']
  const label = { which: onboardingTexts.next, remove: texts.removed, insert: texts.inserted }[step]
  return (
    <PageFrame
      title={texts.title}
      bottom={
        <Button
          look="filled"
          isWorking={isWorking}
          onClick={() => void next()}
          {...getTestIdAttributes('onboarding_sim_next')}
        >
          {label}
        </Button>
      }
    >
      <InstructionContent>
        <InstructionIcon of={CardSim} />
        {step === 'which' ? (
          <>
            <h2 className={text.headlineSmall}>{texts.which}</h2>
            <p className={text.bodyLarge}>{texts.whichHint}</p>
            <div role="radiogroup" aria-label={texts.which} className={styles.choice}>
              {carriers.map(each => (
                <RadioRow
                  key={each}
                  name="carrier"
                  label={carrierNames[each]}
                  isOn={each === carrier}
                  onChoose={() => setCarrier(each)}
                />
              ))}
            </div>
          </>
        ) : (
          <>
            <h2 className={text.headlineSmall}>
              {step === 'remove' ? texts.remove(other) : texts.insert(carrierNames[carrier])}
            </h2>
            {step === 'insert' && <p className={text.bodyLarge}>{texts.insertHint}</p>}
          </>
        )}
      </InstructionContent>
    </PageFrame>
  )
}
