/*
 * Lets the user put together a list of people with rights and share one or more devices with them
 * in a single step. Typed text passes through `problemOf`, suggestions come from `contactsOf`, and
 * both end up in `people` by way of `withPerson`. `share` sends that map through the bloc and
 * registers the request with `saving`, so that the leave guard can tell unsent entries from those
 * being shared. The devices are looked up again in the observed records on each render, so checks
 * and texts follow changes made while the page is open.
 */
import { Plus, X } from 'lucide-react'
import { useState } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { useClosePageWithDevice } from '../../domain/devices/use_device'
import { Feedback } from '../../kernel/feedback'
import { useDependency, usePageLeaveGuard } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import { useObservableValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { AccessRightsType } from '../../models/camera/device_access_rights'
import type { SharingStateModel } from '../../models/camera/sharing_state_model'
import text from '../../theme/text.module.css'
import { validateAll } from '../../utils/text_field_validator'
import { SuggestionField } from '../../widgets/fields/suggestion_field'
import { allowLineBreaksInEmailAddresses } from '../../widgets/frames/breakable_text'
import { ConfirmationDialog } from '../../widgets/frames/confirmation_dialog'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../widgets/frames/page_frame'
import { useSavingTracker } from '../../widgets/frames/use_saving_tracker'
import { Icon } from '../../widgets/icons/icon'
import { RowGroup } from '../../widgets/setting_rows/row_group'
import { Button, IconButton } from '../../widgets/touch/button'
import { AccessRightsMenu } from './access_rights_menu'
import styles from './share_devices_page.module.css'
import { type AccessRightsByEmail, getPeopleWithDeviceAccess, SharedAccessBloc } from './shared_access_bloc'
import rows from './shared_access_page.module.css'
import { getAccessRightsAnalyticsProperties, getSharingAnalyticsEventName } from './sharing_events'
import type { ShareDevicesPageArgs } from './sharing_routes'
import { sharingTexts as texts } from './sharing_texts'

const isSame = (one: string, other: string) => one.toLowerCase() === other.toLowerCase()

/**
 * Shares devices with more people, each with their own rights. Nothing is sent until the user taps the share button.
 */
export default function ShareDevicesPage({ argument, close }: PageProps<ShareDevicesPageArgs, boolean>) {
  const bloc = useDependency(SharedAccessBloc)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const all = useObservableValue(useDependency(LocalCamerasUseCase).cameras.records) ?? []
  // Leaves out devices that another phone has removed. If none is left, the page closes.
  const listed = argument.cameras.flatMap(camera => all.find(({ id }) => id === camera.id) ?? [])
  // `listed` is also empty while the records haven't loaded. Falling back to the given cameras
  // keeps the names in the texts and gives the next line a camera to watch.
  const cameras = listed.length > 0 ? listed : argument.cameras
  // Watches the first camera that is still there. If C1 of C1 and C2 is removed, C2 moves up and
  // the page has a device to stay open for.
  useClosePageWithDevice(cameras[0])
  const names = cameras.map(({ name }) => name).join(', ')
  const [people, setPeople] = useState<AccessRightsByEmail>(new Map())
  const [input, setInput] = useState('')
  // Controls only whether a format problem is displayed. It never decides whether an address is
  // accepted.
  const [showsProblem, setShowsProblem] = useState(false)
  // Trimmed here and wherever the text is used, so that a space pasted along with an address does
  // no harm.
  const problem = problemOf(input.trim(), cameras)
  const contacts = contactsOf(all, useObservableValue(bloc.states))
  // Each suggestion can be added with one tap and without another check, so those with a problem
  // are filtered out beforehand. `has` finds only lower-case keys.
  const suggestions = contacts.filter(email => !problemOf(email, cameras) && !people.has(email.toLowerCase()))
  const isFromCard = argument.source === 'camera'

  const saving = useSavingTracker()
  // Counts typed text too, because `share` would send it along with the list.
  const hasUnsent = people.size > 0 || input.trim() !== ''
  usePageLeaveGuard(async () => {
    // The rights are part of the entries passed on here, not just the addresses. Text in the field
    // can't be part of a running request, since `share` clears the field when it starts one.
    const isBeingShared = input.trim() === '' && saving.isSaving([...people])
    // The dialog is the last operand, so it only opens if something would be lost. Declining it
    // keeps the page open and skips the tracking below.
    if (hasUnsent && !isBeingShared && !(await feedback.dialog(ConfirmationDialog, texts.discardShare))) return false
    analytics.track(isFromCard ? 'Device Card Open_Share_Add User_Cancel' : 'Shared Access_Select Device_Add User_Back')
    return true
  })

  // Without a choice, a new person gets 'viewOnly'. The menu calls this with other rights, which
  // replaces the value under the same key and leaves the order alone.
  const add = (email: string, rights: AccessRightsType = 'viewOnly') => setPeople(withPerson(people, email, rights))
  // Compares the keys exactly. That works because the rows pass the key itself.
  const remove = (email: string) => setPeople(new Map([...people].filter(([each]) => each !== email)))
  const share = async () => {
    // Comes before the check, so that tapping the button with half an address typed explains why
    // nothing is sent.
    setShowsProblem(true)
    if (problem) return
    // Also share with an address that the user has typed but not added to the list yet.
    const chosen = input.trim() ? withPerson(people, input.trim(), 'viewOnly') : people
    setPeople(chosen)
    setInput('')
    const properties = { 'User Email Id': [...chosen.keys()].join(',') }
    if (isFromCard) analytics.track('Device Card Open_Share_Add User_Share', { ...properties, 'Camera Model': names })
    else analytics.track('Shared Access_Select Device_Add User_Share', properties)
    const messages = { done: texts.shared(names), failed: texts.notShared(names) }
    // Remove only the people who were part of this request: the user may have added others in the meantime.
    const removeShared = () => setPeople(current => new Map([...current].filter(([email]) => !chosen.has(email))))
    // What is tracked is the whole chain, including the removal from the list. If the request
    // fails, `removeShared` doesn't run and the people stay for another attempt.
    const sharing = saving.track([...chosen], bloc.shareWithUsers(cameras, chosen).then(removeShared))
    if (await feedback.change(sharing, messages, { showsSuccess: true })) close(true)
  }
  return (
    <PageFrame
      title={texts.shareTitle}
      banner={<ModeBanner />}
      bottom={
        <Button
          look="filled"
          disabled={people.size === 0 && !input.trim()}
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
          value={input}
          onValue={value => {
            // Each edit starts over: an incomplete address is tolerated again until the user tries
            // to add or share it.
            setShowsProblem(false)
            setInput(value)
          }}
          suggestions={suggestions}
          canAdd={input.trim() !== '' && !problem}
          onAdd={email => add(email)}
          onRefused={() => setShowsProblem(true)}
          // While the user is still typing, an incomplete address isn't an error.
          error={showsProblem || problem !== texts.emailRule ? problem : undefined}
        />
      </div>
      {[...people].map(([email, rights]) => (
        <div key={email} className={rows.person}>
          <span className={`${rows.words} ${text.bodyLarge}`}>{allowLineBreaksInEmailAddresses(email)}</span>
          <AccessRightsMenu
            email={email}
            rights={rights}
            onOpen={() =>
              analytics.track(
                getSharingAnalyticsEventName('rights', argument.source),
                getAccessRightsAnalyticsProperties(rights),
              )
            }
            onChange={chosen => add(email, chosen)}
          />
          <IconButton icon={X} aria-label={texts.leaveOut(email)} onClick={() => remove(email)} />
        </div>
      ))}
      {input === '' && suggestions.length > 0 && (
        <RowGroup title={texts.knownPeople}>
          {suggestions.map(email => (
            <button key={email} type="button" className={styles.known} onClick={() => add(email)}>
              <span className={text.bodyLarge}>{allowLineBreaksInEmailAddresses(email)}</span>
              <Icon of={Plus} />
            </button>
          ))}
        </RowGroup>
      )}
    </PageFrame>
  )
}

/** Returns the error to show if the user can't share the devices with this email address. */
function problemOf(email: string, cameras: readonly AppCameraModel[]): string | undefined {
  // An empty field isn't an error, but it can't be added either, so callers test for that
  // separately.
  if (email === '') return undefined
  // The `error` property of the field compares with this very text to recognise a problem that may
  // solve itself as the user types. The checks below are for complete addresses, whose problems
  // are shown immediately.
  if (validateAll(['email'], email)) return texts.emailRule
  // One match among the cameras is enough here, while the next check needs all of them.
  if (cameras.some(camera => isSame(email, camera.email))) return texts.emailOwn
  // Someone who has C1 but not C2 can still be added when both are shared. Only an address that
  // every camera has is turned down. For an empty list `every` returns true, so the page relies on
  // being opened with at least one camera.
  const seeAll = cameras.every(({ sharedWith }) => sharedWith.some(each => isSame(each, email)))
  return seeAll ? texts.emailShared : undefined
}

/** Adds a person. Addresses are in lower case, as the server sends them, so that nobody is added twice. */
const withPerson = (people: AccessRightsByEmail, email: string, rights: AccessRightsType): AccessRightsByEmail =>
  new Map([...people, [email.toLowerCase(), rights]])

/**
 * People that the user shares devices with, to suggest them. Leaves out those who haven't accepted: their address may
 * be wrong.
 */
function contactsOf(
  cameras: readonly AppCameraModel[],
  states: readonly SharingStateModel[] | undefined,
): readonly string[] {
  // Devices that others share with the user don't count, only the user's own.
  const people = cameras
    .filter(({ isForeign }) => !isForeign)
    .flatMap(camera => getPeopleWithDeviceAccess(camera, states))
  // Returning an empty array drops a person, so this filters and maps in one go. Undefined passes,
  // because before the list has loaded nobody's answer is known. The set removes people who have
  // several devices, and `toSorted` leaves its source untouched.
  return [...new Set(people.flatMap(({ email, isAccepted }) => (isAccepted === false ? [] : [email])))].toSorted()
}
