import { EllipsisVertical } from 'lucide-react'
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useServerData } from '../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Feedback } from '../../kernel/feedback'
import { useDependency, useRouter } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import type { DeerDetailedProfile } from '../../models/deer/deer_profile'
import text from '../../theme/text.module.css'
import { ConfirmationDialog } from '../../widgets/frames/confirmation_dialog'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { Menu, MenuItem } from '../../widgets/frames/menu'
import { PageFrame } from '../../widgets/frames/page_frame'
import { DeerIcon } from '../../widgets/icons/assets/deer_profile'
import { LoadableView } from '../../widgets/states/loadable_view'
import { RowsSkeleton } from '../../widgets/states/rows_skeleton'
import { IconButton } from '../../widgets/touch/button'
import { DeerAvatarView } from './deer_avatar_view'
import { formatDeerProfileDate } from './deer_dates'
import styles from './deer_profile_page.module.css'
import { DeerProfileUseCase } from './deer_profile_use_case'
import { editDeerProfileRoute } from './deer_profiles_routes'
import { deerProfilesTexts as texts } from './deer_profiles_texts'

type Argument = { readonly id: number; readonly name: string }

/** Shows a deer profile. */
export default function DeerProfilePage({ argument: { id, name }, close }: PageProps<Argument>) {
  const useCase = useDependency(DeerProfileUseCase)
  const analytics = useDependency(AnalyticsUseCase)
  const feedback = useDependency(Feedback)
  const router = useRouter()
  const details = useCase.detailsOf(id)
  const profile = useServerData(details)
  const shownName = profile.data?.name ?? name
  const properties = { 'Deer name': shownName, 'Deer ID': id }

  const edit = (shown: DeerDetailedProfile) => void router.push(editDeerProfileRoute, { profile: shown })
  const remove = async () => {
    const title = texts.removeQuestion(shownName)
    const question = { title, message: texts.removeMessage, action: texts.remove, tone: 'danger' } as const
    if (!(await feedback.dialog(ConfirmationDialog, question))) return
    // Closes the page once the profile is deleted, even if the user has stopped waiting for the deletion.
    const removing = useCase.remove(id).then(() => {
      analytics.track('Deer_profiles Delete', properties)
      close()
    })
    await feedback.change(removing, { done: texts.removed(shownName), failed: texts.removeFailed(shownName) })
  }
  const isGone = profile.status === 'failed' && profile.error.isNotFound
  useEffect(() => {
    if (!isGone) return
    feedback.showMessage(texts.gone, { type: 'error' })
    void useCase.profiles.reload()
    close()
  }, [isGone, feedback, useCase, close])
  const { data } = profile
  const isViewTracked = useRef(false)
  useEffect(() => {
    if (!data || isViewTracked.current) return
    isViewTracked.current = true
    analytics.track('deer_profiles_view', { 'Deer name': data.name, 'Deer ID': id })
  }, [data, analytics, id])
  const [isNameInSight, setIsNameInSight] = useState(false)
  return (
    <PageFrame
      title={
        <span className={styles.title} data-hidden={isNameInSight}>
          {shownName}
        </span>
      }
      isName
      banner={<ModeBanner />}
      content="reads"
      actions={
        data && (
          <Menu button={<IconButton icon={EllipsisVertical} aria-label={texts.menu} />}>
            <MenuItem label={texts.edit} onChoose={() => edit(data)} />
            <MenuItem label={texts.remove} tone="danger" onChoose={() => void remove()} />
          </Menu>
        )
      }
    >
      <LoadableView
        value={profile}
        skeleton={<RowsSkeleton />}
        failed={texts.profileFailed}
        failedIcon={DeerIcon}
        onRetry={() => void details.reload()}
      >
        {shown => <Profile profile={shown} onNameInSight={setIsNameInSight} />}
      </LoadableView>
    </PageFrame>
  )
}

interface ProfileProps {
  readonly profile: DeerDetailedProfile
  /**
   * Called when the deer's name scrolls into or out of view. The title bar shows the name only while it's out of view.
   */
  readonly onNameInSight: (isInSight: boolean) => void
}

function Profile({ profile, onNameInSight }: ProfileProps) {
  const { avatarUrl, huntingProperty, summary, estimatedAge, estimatedScore, dateFirstSeen, dateLastSeen } = profile
  const name = useRef<HTMLParagraphElement>(null)
  useEffect(() => {
    if (!name.current) return
    const observer = new IntersectionObserver(([entry]) => onNameInSight(entry?.isIntersecting === true))
    observer.observe(name.current)
    return () => {
      observer.disconnect()
      onNameInSight(false)
    }
  }, [onNameInSight])
  return (
    <div className={styles.profile}>
      <div className={styles.head}>
        <DeerAvatarView url={avatarUrl} sizePx={96} />
        <div>
          <p ref={name} className={text.headlineSmall}>
            {profile.name}
          </p>
          {huntingProperty && <p className={`${styles.second} ${text.titleSmall}`}>{huntingProperty}</p>}
          {dateLastSeen && (
            <p className={`${styles.second} ${text.bodyMedium}`}>
              {texts.lastSeen(formatDeerProfileDate(dateLastSeen))}
            </p>
          )}
        </div>
      </div>
      <dl className={styles.facts}>
        <Fact name={texts.age}>{estimatedAge}</Fact>
        <Fact name={texts.score}>{estimatedScore}</Fact>
        <Fact name={texts.firstSeen}>{dateFirstSeen && formatDeerProfileDate(dateFirstSeen)}</Fact>
      </dl>
      {summary && <Summary text={summary} />}
    </div>
  )
}

function Fact({ name, children = texts.unknown }: { readonly name: string; readonly children: ReactNode }) {
  return (
    <div>
      <dt className={text.bodySmall}>{name}</dt>
      <dd className={text.titleMedium}>{children}</dd>
    </div>
  )
}

/** Shows a shortened summary, which the user can expand. */
function Summary({ text: summary }: { readonly text: string }) {
  const paragraph = useRef<HTMLParagraphElement>(null)
  const [isOpen, setIsOpen] = useState(false)
  const [isLong, setIsLong] = useState(false)
  useLayoutEffect(() => {
    const element = paragraph.current
    if (!element) return
    const measure = () => {
      if (element.dataset.open !== 'true') setIsLong(element.scrollHeight > element.clientHeight + 1)
    }
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    measure()
    return () => observer.disconnect()
  }, [])
  return (
    <div>
      <p ref={paragraph} className={`${styles.summary} ${text.bodyLarge}`} data-open={isOpen}>
        {summary}
      </p>
      {isLong && (
        <button type="button" className={`${styles.more} ${text.labelLarge}`} onClick={() => setIsOpen(!isOpen)}>
          {isOpen ? texts.less : texts.more}
        </button>
      )}
    </div>
  )
}
