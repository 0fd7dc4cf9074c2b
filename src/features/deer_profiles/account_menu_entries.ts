import { SpecialModeUseCase } from '../../domain/session/demo_mode/special_mode_use_case'
import { Router } from '../../kernel/router'
import { deerProfileBannerTexts } from '../../widgets/deer/deer_profile_banner_texts'
import type { AccountMenuEntry } from '../../widgets/frames/account_menu_entry'
import { DeerIcon } from '../../widgets/icons/assets/deer_profile'
import { deerProfilesRoute } from './deer_profiles_routes'

export const accountMenuEntries: readonly AccountMenuEntry[] = [
  {
    place: 'deerProfiles',
    name: deerProfileBannerTexts.title,
    icon: DeerIcon,
    testId: 'account_deer_profiles',
    // Demo mode has no deer profiles.
    isOffered: (flags, get) => flags.isOn('deerProfile') && get(SpecialModeUseCase).mode.value !== 'demo',
    open: get => void get(Router).push(deerProfilesRoute, 'Profile'),
  },
]
