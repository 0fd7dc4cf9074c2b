import { Plus } from 'lucide-react'
import { useServerData } from '../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { useDependency, useRouter } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import type { DependencyScope } from '../../kernel/scope'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../widgets/frames/page_frame'
import { DeerIcon } from '../../widgets/icons/assets/deer_profile'
import { SettingRow } from '../../widgets/setting_rows/setting_row'
import { LoadableRowsView } from '../../widgets/states/loadable_rows_view'
import { IconButton } from '../../widgets/touch/button'
import { DeerAvatarView } from './deer_avatar_view'
import { formatDeerProfileDate } from './deer_dates'
import { DeerProfileUseCase } from './deer_profile_use_case'
import { type DeerProfilePreviousScreen, deerProfileRoute, editDeerProfileRoute } from './deer_profiles_routes'
import { deerProfilesTexts as texts } from './deer_profiles_texts'

export function registerPageDependencies(scope: DependencyScope, previous: DeerProfilePreviousScreen): void {
  scope.get(AnalyticsUseCase).track('deer_profiles', { 'Previous screen': previous })
}

/** Lists the user's deer profiles. */
export default function DeerProfilesPage(_: PageProps<DeerProfilePreviousScreen>) {
  const useCase = useDependency(DeerProfileUseCase)
  const router = useRouter()
  const profiles = useServerData(useCase.profiles)
  const add = () => void router.push(editDeerProfileRoute, {})
  return (
    <PageFrame
      title={texts.title}
      banner={<ModeBanner />}
      actions={
        <IconButton icon={Plus} aria-label={texts.empty.action} onClick={add} {...getTestIdAttributes('deer_add')} />
      }
    >
      <LoadableRowsView
        value={profiles}
        failed={texts.failed}
        image={DeerIcon}
        onRetry={() => void useCase.profiles.reload()}
        empty={{ ...texts.empty, action: { label: texts.empty.action, onTap: add } }}
      >
        {all =>
          all.map(({ deerProfileId: id, name, dateLastSeen, avatarUrl }) => (
            <SettingRow
              key={id}
              lead={<DeerAvatarView url={avatarUrl} sizePx={48} />}
              name={name}
              hint={dateLastSeen && texts.lastSeen(formatDeerProfileDate(dateLastSeen))}
              onOpen={() => void router.push(deerProfileRoute, { id, name })}
            />
          ))
        }
      </LoadableRowsView>
    </PageFrame>
  )
}
