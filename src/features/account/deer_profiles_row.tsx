import { useRouter } from '../../kernel/page_context'
import { useHasDeerProfiles } from '../../widgets/deer/deer_profile_banner'
import { deerTexts } from '../../widgets/deer/deer_texts'
import { DeerIcon } from '../../widgets/icons/assets/deer_profile'
import { LinkRow } from '../../widgets/setting_rows/link_row'
import { deerProfilesRoute } from '../deer_profiles/deer_profiles_routes'

/** Leads to the deer that the user follows. */
export function DeerProfilesRow() {
  const router = useRouter()
  if (!useHasDeerProfiles()) return null
  const open = () => void router.push(deerProfilesRoute, 'Profile')
  return <LinkRow icon={DeerIcon} name={deerTexts.title} onOpen={open} testId="account_deer_profiles" />
}
