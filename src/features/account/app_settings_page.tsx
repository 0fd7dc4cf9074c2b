import { useEffect, useState } from 'react'
import { CloudProvider } from '../../cloud/cloud_provider'
import { useAsyncData } from '../../cloud/use_async_data'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { useFeatureFlag } from '../../diagnostics/feature_flags/use_feature_flag'
import { AutomaticMediaPurchases } from '../../domain/plans/automatic_media_purchases'
import { getItemPrice } from '../../domain/plans/receipt'
import { SubscriptionsUseCase } from '../../domain/plans/subscriptions_use_case'
import { BiometryUseCase } from '../../domain/session/biometry_use_case'
import { AppFailure } from '../../kernel/failure'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { usePageVisibleEffect } from '../../kernel/use_page_visible_effect'
import { measurementUnits, panoramaDisplayModes } from '../../models/display_options'
import {
  animalRecognitionBoxesPreference,
  galleryGroupedByDayPreference,
  galleryMode,
  measurementUnit,
} from '../../storage/display_preferences'
import { useStoredPreference } from '../../storage/preference_store'
import { formatMoney, isSameMoney } from '../../utils/money'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../widgets/frames/page_frame'
import { PageTabs } from '../../widgets/frames/page_tabs'
import { useBackNavigationAnalytics } from '../../widgets/frames/use_back_navigation_analytics'
import { ChoiceRow } from '../../widgets/setting_rows/choice_row'
import { RowGroup } from '../../widgets/setting_rows/row_group'
import { SwitchRow } from '../../widgets/setting_rows/switch_row'
import { accountTexts as texts } from './account_texts'

/** Settings of the app on this phone. */
export default function AppSettingsPage() {
  const [tab, setTab] = useState<'general' | 'display'>('general')
  useBackNavigationAnalytics('Profile_Settings_Back')
  return (
    <PageFrame title={texts.appSettingsTitle} banner={<ModeBanner />} content="fills">
      <PageTabs
        tabs={[
          { key: 'general', title: texts.appSettingsTabs.general, content: <GeneralTab /> },
          { key: 'display', title: texts.appSettingsTabs.display, content: <DisplayTab /> },
        ]}
        shown={tab}
        onShow={setTab}
      />
    </PageFrame>
  )
}

/** Returns the props of a switch for a stored setting. Tracks each change in analytics. */
function useSwitch(choice: Parameters<typeof useStoredPreference<boolean>>[0], event: string) {
  const analytics = useDependency(AnalyticsUseCase)
  const [isOn, setIsOn] = useStoredPreference(choice)
  const onChange = async (willBeOn: boolean) => {
    analytics.track(event, { Action: willBeOn ? 'On' : 'Off' })
    setIsOn(willBeOn)
  }
  return { isOn, onChange }
}

function GeneralTab() {
  const isDemo = useDependency(CloudProvider).isDemoMode
  const analytics = useDependency(AnalyticsUseCase)
  const purchases = useDependency(AutomaticMediaPurchases)
  const videoPrice = useVideoPrice()
  const buysAutomatically = useObservableValue(purchases.isOn)
  usePageVisibleEffect(() => void purchases.refresh())
  const changePurchases = (willBeOn: boolean) => {
    analytics.track('Profile_Settings_Plans', { Action: willBeOn ? 'On' : 'Off' })
    return purchases.set(willBeOn)
  }
  return (
    <>
      <RowGroup title={texts.appSettingsPlansTitle}>
        <SwitchRow
          name={texts.appSettingsForcedHqOdPhoto}
          hint={texts.appSettingsForcedHqOdPhotoHint(videoPrice)}
          isOn={buysAutomatically}
          onChange={changePurchases}
        />
      </RowGroup>
      {!isDemo && <UnlockingGroup />}
    </>
  )
}

/** Price of a single video. Undefined until it's loaded, or if there is none. */
function useVideoPrice(): string | undefined {
  const subscriptions = useDependency(SubscriptionsUseCase)
  const [{ data: plans = [] }] = useAsyncData(() => subscriptions.getBasicCameraPlans(), {
    initial: subscriptions.cachedCatalog,
    freshForMs: Number.POSITIVE_INFINITY,
  })
  const prices = plans
    .flatMap(plan => plan.prices)
    .flatMap(entry => [getItemPrice(entry, 'odVideo'), getItemPrice(entry, 'hqVideo')])
    .flatMap(price => price?.total ?? [])
  if (prices.length === 0) return undefined
  const highest = Math.max(...prices)
  const text = formatMoney(highest, plans[0]?.currencyCode)
  return prices.every(price => isSameMoney(price, highest)) ? text : texts.upTo(text)
}

/** Setting to unlock the app with the phone's screen lock. Hidden if the phone has none. */
function UnlockingGroup() {
  const biometry = useDependency(BiometryUseCase)
  const analytics = useDependency(AnalyticsUseCase)
  const model = useObservableValue(biometry.model)
  usePageVisibleEffect(() => void biometry.refresh())
  const change = async (willBeOn: boolean) => {
    analytics.track('Profile_Settings_Log in', { Action: willBeOn ? 'On' : 'Off' })
    const result = await (willBeOn ? biometry.turnOn() : biometry.turnOff())
    if (result !== 'done') throw new AppFailure('refused', 'Failed to change biometric unlocking', { code: result })
  }
  const explain = ({ code }: AppFailure) => {
    if (code === 'full') return texts.biometryPhoneFull
    return code === 'missing' ? texts.biometryMissing : texts.biometryRefused
  }
  // Once shown, the row stays: if the screen lock turns out to be unavailable, the row shows the reason.
  const [wasOffered, setWasOffered] = useState(false)
  useEffect(() => {
    if (model?.isOffered) setWasOffered(true)
  }, [model])
  if (!model || !(model.isOffered || wasOffered)) return null
  return (
    <RowGroup title={texts.appSettingsLogInTitle}>
      <SwitchRow
        name={texts.biometry}
        hint={texts.biometryHint}
        isOn={model.isEnabled}
        isEnabled={model.isOffered}
        onChange={change}
        explain={explain}
        testId="app_settings_biometry"
      />
    </RowGroup>
  )
}

function DisplayTab() {
  const analytics = useDependency(AnalyticsUseCase)
  const gatekeeper = useDependency(Gatekeeper)
  const hasRecognitionBoxes = useObservableValue(gatekeeper.flags, () =>
    gatekeeper.isRegionFeatureOn('animal_recognition'),
  )
  const [unit, setUnit] = useStoredPreference(measurementUnit)
  const hasPanoramaModes = useFeatureFlag('gallery360Animation')
  const [mode, setMode] = useStoredPreference(galleryMode)
  const trackMode = (event: string, trackedMode: typeof mode) =>
    analytics.track(event, { Action: texts.appSettingsGalleryModes[trackedMode] })
  const boxes = useSwitch(animalRecognitionBoxesPreference, 'Profile_Settings_Bounding Box')
  const days = useSwitch(galleryGroupedByDayPreference, 'Gallery Date Grouping')
  return (
    <>
      <ChoiceRow
        name={texts.appSettingsMeasurementUnit}
        value={unit}
        options={measurementUnits}
        textOf={each => texts.measurementUnit[each]}
        onChange={async chosen => {
          analytics.track('Profile_Settings_Measurement Unit', { Action: chosen })
          setUnit(chosen)
        }}
        testId="app_settings_units"
      />
      <RowGroup title={texts.appSettingsBoundingBox}>
        {hasRecognitionBoxes && <SwitchRow name={texts.appSettingsShowBoundingBox} {...boxes} />}
        <SwitchRow name={texts.appSettingsDateSection} {...days} />
        {hasPanoramaModes && (
          <ChoiceRow
            name={texts.appSettingsGalleryModeTitle}
            value={mode}
            options={panoramaDisplayModes}
            textOf={each => texts.appSettingsGalleryModes[each]}
            onStep={step => {
              if (step === 'opened') trackMode('Gallery Mode', mode)
              if (step === 'cancelled') trackMode('Gallery Mode_Change_cancel', mode)
            }}
            onChoose={chosen => trackMode('Gallery Mode_Change', chosen)}
            onChange={async chosen => {
              trackMode('Gallery Mode_Change_saved', chosen)
              setMode(chosen)
            }}
            testId="gallery-mode"
          />
        )}
      </RowGroup>
    </>
  )
}
