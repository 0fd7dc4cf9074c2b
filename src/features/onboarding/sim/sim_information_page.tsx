import { Plus, RefreshCw } from 'lucide-react'
import { useRef } from 'react'
import { useFeatureFlag } from '../../../diagnostics/feature_flags/use_feature_flag'
import { OnboardingCoachmarkTour } from '../../../domain/guidance/onboarding_tour'
import { useDependency, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import text from '../../../theme/text.module.css'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { OnboardingCoachMarks } from '../../../widgets/guidance/onboarding_coach_marks'
import { LinkRow } from '../../../widgets/setting_rows/link_row'
import { CameraSeriesIconWidget } from '../camera_series_icon_widget'
import { DeviceOnboardingAnalyticsUseCase } from '../onboarding_analytics'
import { deviceActivationRoute, type ReplaceableDevicesArgs, replaceableDevicePickerRoute } from '../onboarding_routes'
import { onboardingTexts } from '../onboarding_texts'
import { groupCharacters } from '../scan/group_characters'
import styles from './sim_information_page.module.css'

const texts = onboardingTexts.information

/** Shows details of the new device and lets the user add it or replace another device with it. */
export default function SimInformationPage({ argument }: PageProps<ReplaceableDevicesArgs>) {
  const { activation, replaceableDevices } = argument
  const router = useRouter()
  const analytics = useDependency(DeviceOnboardingAnalyticsUseCase)
  const canReplace = useFeatureFlag('replaceDevice') && replaceableDevices.length > 0
  const tour = useDependency(OnboardingCoachmarkTour)
  const replaceRow = useRef<HTMLDivElement>(null)
  const replace = async () => {
    tour.finish('deviceInfo')
    const replaced = await router.push(replaceableDevicePickerRoute, argument)
    if (replaced) router.replace(deviceActivationRoute, { activation: { ...activation, replaced } })
  }
  const add = () => {
    analytics.track('deviceAdded')
    router.replace(deviceActivationRoute, { activation })
  }
  return (
    <PageFrame title={texts.title}>
      <div className={styles.device}>
        <CameraSeriesIconWidget model={activation.model} />
        <h2 className={text.headlineSmall}>{activation.deviceName}</h2>
        <dl className={text.bodyMedium}>
          <dt>{texts.imei}</dt>
          <dd>{groupCharacters(activation.imei, 3)}</dd>
          {activation.simCards?.map(({ iccid }, index) => (
            <div key={iccid}>
              <dt>{texts.iccid(index + 1)}</dt>
              <dd>{groupCharacters(iccid, 4)}</dd>
            </div>
          ))}
        </dl>
      </div>
      <LinkRow icon={Plus} name={texts.addNew} hint={texts.addNewHint} onOpen={add} />
      {canReplace && (
        <div ref={replaceRow}>
          <LinkRow icon={RefreshCw} name={texts.replace} hint={texts.replaceHint} onOpen={() => void replace()} />
          <OnboardingCoachMarks
            segment="deviceInfo"
            marks={[{ control: replaceRow, ...onboardingTexts.coachmarkDeviceInfoReplace }]}
          />
        </div>
      )}
    </PageFrame>
  )
}
