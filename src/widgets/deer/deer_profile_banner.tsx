import { ChevronRight } from 'lucide-react'
import { useFeatureFlag } from '../../diagnostics/feature_flags/use_feature_flag'
import { SpecialModeUseCase } from '../../domain/session/demo_mode/special_mode_use_case'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import text from '../../theme/text.module.css'
import { DeerIcon } from '../icons/assets/deer_profile'
import { Icon } from '../icons/icon'
import styles from './deer_profile_banner.module.css'
import { deerProfileBannerTexts as texts } from './deer_profile_banner_texts'

/** Whether deer profiles are available. The demo has none. */
export function useAreDeerProfilesAvailable(): boolean {
  const isOn = useFeatureFlag('deerProfile')
  const mode = useObservableValue(useDependency(SpecialModeUseCase).mode)
  return isOn && mode !== 'demo'
}

/** Link to the deer profiles, for pages of other features. */
export function DeerProfileBanner({ onOpen }: { readonly onOpen: () => void }) {
  return (
    <button type="button" className={styles.banner} onClick={onOpen} {...getTestIdAttributes('deer_profile_banner')}>
      <Icon of={DeerIcon} />
      <span>
        <span className={text.titleMedium}>{texts.title}</span>
        <span className={text.bodyMedium}>{texts.bannerSubtitle}</span>
      </span>
      <Icon of={ChevronRight} />
    </button>
  )
}
