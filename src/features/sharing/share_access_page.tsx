/*
 * Collects people and their access rights for one or more cameras and sends them together. An
 * address from the text field or the known people is checked by `refusalOf` and goes into the
 * `people` map, which `share` hands to the bloc. The promise of that request is also given to
 * `saving`, which the leave guard asks whether the entries are on their way. People leave the map
 * when their request succeeds, so after a failure they are still there to try again.
 */
import { Plus, X } from 'lucide-react'
import { useState } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { LocalCamerasUseCase } from '../../domain/devices/local_cameras_use_case'
import { Feedback } from '../../kernel/feedback'
import { useInstance, useLeaveGuard } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import { useValue } from '../../kernel/state'
import type { AccessRightsType } from '../../models/camera/access_rights'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { SharingStateModel } from '../../models/camera/sharing_state_model'
import text from '../../theme/text.module.css'
import { validateAll } from '../../utils/text_field_validator'
import { SuggestionField } from '../../widgets/fields/suggestion_field'
import { ModeBanner } from '../../widgets/frames/mode_banner'
import { PageFrame } from '../../widgets/frames/page_frame'
import { QuestionDialog } from '../../widgets/frames/question_dialog'
import { useSaving } from '../../widgets/frames/use_saving'
import { Icon } from '../../widgets/icons/icon'
import { RowGroup } from '../../widgets/setting_rows/row_group'
import { Button, IconButton } from '../../widgets/touch/button'
import { RightsMenu } from './rights_menu'
import styles from './share_access_page.module.css'
import { peopleOf, type RightsByEmail, SharedAccessBloc } from './shared_access_bloc'
import rows from './shared_access_page.module.css'
import { reportedRights, sharingEvent } from './sharing_events'
import type { ShareAccessArgs } from './sharing_routes'
import { sharingTexts as texts } from './sharing_texts'

const isSame = (one: string, other: string) => one.toLowerCase() === other.toLowerCase()

/** Lets more people see devices, each with rights of their own. Nobody is told before the user shares. */
export default function ShareAccessPage({ argument, close }: PageProps<ShareAccessArgs, boolean>) {
  const bloc = useInstance(SharedAccessBloc)
  const feedback = useInstance(Feedback)
  const analytics = useInstance(AnalyticsUseCase)
  const all = useValue(useInstance(LocalCamerasUseCase).cameras.records) ?? []
  // Prefers the current record of each camera, because the checks below read its `sharedWith`. The
  // given camera stands in while the records are loading or if they lack it.
  const cameras = argument.cameras.map(given => all.find(({ id }) => id === given.id) ?? given)
  const names = cameras.map(({ name }) => name).join(', ')
  const [people, setPeople] = useState<RightsByEmail>(new Map())
  const [typed, setTyped] = useState('')
  const [isAsked, setIsAsked] = useState(false)
  // Worked out on each render. `isAsked` only affects whether the reason is displayed, whereas
  // `share` and `canAdd` obey it at once.
  const reason = refusalOf(typed.trim(), cameras)
  const answered = peopleKnown(all, useValue(bloc.states))
  // Leaves out whoever would be refused and whoever is in the list already. The lookup needs lower
  // case, because the keys of `people` are written that way.
  const known = answered.filter(email => !refusalOf(email, cameras) && !people.has(email.toLowerCase()))
  const isFromCard = argument.source === 'camera'

  const saving = useSaving()
  const isUnsent = people.size > 0 || typed.trim() !== ''
  // Leaving needs no question if nothing was entered or if the listed entries are on their way.
  // Text in the field belongs to no request, so it brings up the question even while one is
  // running. A declined question returns before the tracking, so that staying isn't counted as
  // leaving.
  useLeaveGuard(async () => {
    const isOnItsWay = typed.trim() === '' && saving.isSaving([...people])
    if (isUnsent && !isOnItsWay && !(await feedback.dialog(QuestionDialog, texts.discardShare))) return false
    analytics.track(isFromCard ? 'Device Card Open_Share_Add User_Cancel' : 'Shared Access_Select Device_Add User_Back')
    return true
  })

  // Serves the rights menu too: an address that is already a key keeps its place in the list and
  // gets the new rights.
  const add = (email: string, rights: AccessRightsType = 'viewOnly') => setPeople(withPerson(people, email, rights))
  const remove = (email: string) => setPeople(new Map([...people].filter(([each]) => each !== email)))
  const share = async () => {
    // Set before the check, so that a reason held back during typing becomes visible when the user
    // tries to share.
    setIsAsked(true)
    if (reason) return
    // Who types one address and shares means that one.
    const chosen = typed.trim() ? withPerson(people, typed.trim(), 'viewOnly') : people
    // `people` keeps its old value during this call, so everything below works with `chosen`. The
    // typed person joins the list before the request and is still there if it fails.
    setPeople(chosen)
    setTyped('')
    const about = { 'User Email Id': [...chosen.keys()].join(',') }
    if (isFromCard) analytics.track('Device Card Open_Share_Add User_Share', { ...about, 'Camera Model': names })
    else analytics.track('Shared Access_Select Device_Add User_Share', about)
    const words = { done: texts.shared(names), failed: texts.notShared(names) }
    // Who has stopped waiting may have chosen others meanwhile.
    const forget = () => setPeople(present => new Map([...present].filter(([email]) => !chosen.has(email))))
    const sharing = saving.follow([...chosen], bloc.shareWithUsers(cameras, chosen).then(forget))
    if (await feedback.change(sharing, words, { isSaid: true })) close(true)
  }
  return (
    <PageFrame
      title={texts.shareTitle}
      banner={<ModeBanner />}
      bottom={
        <Button
          look="filled"
          disabled={people.size === 0 && !typed.trim()}
          onClick={() => void share()}
          data-testid="settings_share"
        >
          {texts.camerasShare}
        </Button>
      }
    >
      <p className={`${styles.about} ${text.bodyLarge}`}>{texts.shareAbout(names)}</p>
      <div className={styles.field}>
        <SuggestionField
          label={texts.email}
          type="email"
          inputMode="email"
          autoCapitalize="none"
          value={typed}
          onValue={value => {
            // Typing on hides the format error again until the next attempt. Other reasons are
            // shown without waiting for one.
            setIsAsked(false)
            setTyped(value)
          }}
          suggestions={known}
          canAdd={typed.trim() !== '' && !reason}
          onAdd={email => add(email)}
          onRefused={() => setIsAsked(true)}
          // Half an address isn't wrong yet.
          error={isAsked || reason !== texts.emailRule ? reason : undefined}
        />
      </div>
      {[...people].map(([email, rights]) => (
        <div key={email} className={rows.person}>
          <span className={`${rows.words} ${text.bodyLarge}`}>{email}</span>
          <RightsMenu
            email={email}
            rights={rights}
            onOpen={() => analytics.track(sharingEvent('rights', argument.source), reportedRights(rights))}
            onChange={chosen => add(email, chosen)}
          />
          <IconButton icon={X} aria-label={texts.leaveOut(email)} onClick={() => remove(email)} />
        </div>
      ))}
      {typed === '' && known.length > 0 && (
        <RowGroup title={texts.knownPeople}>
          {known.map(email => (
            <button key={email} type="button" className={styles.known} onClick={() => add(email)}>
              <span className={text.bodyLarge}>{email}</span>
              <Icon of={Plus} />
            </button>
          ))}
        </RowGroup>
      )}
    </PageFrame>
  )
}

/** Why the devices can't be shared with an address. */
function refusalOf(email: string, cameras: readonly AppCameraModel[]): string | undefined {
  // Undefined means that there is nothing to complain about, not that there is an address. Callers
  // check for empty text themselves.
  if (email === '') return undefined
  if (validateAll(['email'], email)) return texts.emailRule
  // A single camera with this address is enough to refuse it, unlike in the next check.
  if (cameras.some(camera => isSame(email, camera.email))) return texts.emailOwn
  // Refused only if every camera is shared with the address: if C1 is and C2 isn't, it can still
  // be added for C2. With no cameras at all, `every` is true and the address would count as
  // shared.
  const seeAll = cameras.every(({ sharedWith }) => sharedWith.some(each => isSame(each, email)))
  return seeAll ? texts.emailShared : undefined
}

/** Somebody is one person, whatever letters their address is written in. The cloud tells it in small ones. */
const withPerson = (people: RightsByEmail, email: string, rights: AccessRightsType): RightsByEmail =>
  new Map([...people, [email.toLowerCase(), rights]])

/** Those who see one of the user's devices. Whoever has never answered may not exist. */
function peopleKnown(
  cameras: readonly AppCameraModel[],
  states: readonly SharingStateModel[] | undefined,
): readonly string[] {
  // Foreign cameras are dropped first, because their people aren't the user's own contacts.
  // Someone who shares two cameras comes up twice here, and the set below keeps one.
  const people = cameras.filter(({ isForeign }) => !isForeign).flatMap(camera => peopleOf(camera, states))
  return [...new Set(people.flatMap(({ email, isAccepted }) => (isAccepted === false ? [] : [email])))].toSorted()
}
