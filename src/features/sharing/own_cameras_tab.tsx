/*
 * Lists the user's cameras as expandable sections in which people's access can be changed or
 * removed. The two kinds of edits take different paths: a new right only goes up through
 * `onPending` into a map that the parent holds, while removing a person calls the bloc as soon as
 * the user has confirmed. People come from the bloc's observed states, and unsaved rights from
 * `pending` are laid over them just before a person is rendered. The tab therefore keeps no rights
 * itself, only which sections are open.
 */
import { CameraOff, ChevronDown, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { urlPathThatOpensApp } from '../../domain/home/deep_link_handler'
import { AppConfig } from '../../kernel/app_config'
import { Feedback } from '../../kernel/feedback'
import { useDependency, useRouter } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { hasRunningPlan } from '../../models/camera/running_plan'
import { ShareSheet } from '../../platform/share_sheet'
import text from '../../theme/text.module.css'
import { allowLineBreaksInEmailAddresses } from '../../widgets/frames/breakable_text'
import { ConfirmationDialog } from '../../widgets/frames/confirmation_dialog'
import { Icon } from '../../widgets/icons/icon'
import { PlaceholderWidget } from '../../widgets/states/placeholders_and_shimmering_skeletons'
import { Button, IconButton } from '../../widgets/touch/button'
import { AccessRightsMenu } from './access_rights_menu'
import {
  getPeopleWithDeviceAccess,
  SharedAccessBloc,
  type SharedCameraEmailModel,
  type UnsavedAccessRights,
} from './shared_access_bloc'
import styles from './shared_access_page.module.css'
import {
  getAccessRightsAnalyticsProperties,
  getSharingAnalyticsEventName,
  getUnshareButtonNameForAnalytics,
} from './sharing_events'
import { type SharedAccessPageArgs, shareDevicesRoute } from './sharing_routes'
import { sharingTexts as texts } from './sharing_texts'

interface OwnCamerasTabProps extends SharedAccessPageArgs {
  readonly cameras: readonly AppCameraModel[]
  /**
   * Unsaved rights by camera ID, then by email address. It is never modified in place.
   */
  readonly pending: UnsavedAccessRights
  /**
   * Receives the complete new map, not just the change, so the owner has to replace what it holds.
   */
  readonly onPending: (pending: UnsavedAccessRights) => void
}

/** The user's own devices with the people they are shared with. */
export function OwnCamerasTab({ cameras, camera: chosen, ...rest }: OwnCamerasTabProps) {
  if (cameras.length === 0) {
    return (
      <PlaceholderWidget
        image={CameraOff}
        title={texts.camerasEmptyTitle}
        message={texts.camerasEmptyHint}
        ignoreConnectivity
      />
    )
  }
  // Without a chosen camera no ID matches, and each section starts collapsed.
  return cameras.map(camera => (
    <CameraBlock key={camera.id} camera={camera} isChosen={camera.id === chosen?.id} {...rest} />
  ))
}

interface CameraBlockProps extends Omit<OwnCamerasTabProps, 'cameras' | 'camera'> {
  readonly camera: AppCameraModel
  readonly isChosen: boolean
}

/** Expandable section of a device. While collapsed, lists the people with access and whether they have accepted. */
function CameraBlock({ camera, isChosen, source, pending, onPending }: CameraBlockProps) {
  const bloc = useDependency(SharedAccessBloc)
  const analytics = useDependency(AnalyticsUseCase)
  const router = useRouter()
  // Until the list has loaded, people come from the camera's own data and `isAccepted` is
  // undefined. That is why the code below compares with `false` instead of negating: an unknown
  // answer must not look like a missing one.
  const people = getPeopleWithDeviceAccess(camera, useObservableValue(bloc.states))
  // Only the first render reads `isChosen`. After that, toggling decides.
  const [isOpen, setIsOpen] = useState(isChosen)
  const block = useRef<HTMLDetailsElement>(null)
  useEffect(() => {
    // Runs after rendering, when the ref is set. 'nearest' scrolls no further than needed, and not
    // at all if the section is already in view.
    if (isChosen) block.current?.scrollIntoView({ block: 'nearest' })
  }, [isChosen])

  const summary = people.map(({ email, isAccepted }) => (isAccepted === false ? texts.notAnswered(email) : email))
  const toggle = (willBeOpen: boolean) => {
    // The browser also fires a toggle event when rendering sets `open`, for example on a section
    // that starts open. The state has the same value then, so nothing is tracked.
    if (willBeOpen !== isOpen) analytics.track(getSharingAnalyticsEventName('open', source))
    // The browser has already toggled the element by now. The state has to follow, because it
    // decides whether the people are rendered.
    setIsOpen(willBeOpen)
  }
  const addPeople = () => {
    analytics.track(getSharingAnalyticsEventName('addUser', source))
    void router.push(shareDevicesRoute, { cameras: [camera], source })
  }
  return (
    <details ref={block} open={isOpen} onToggle={event => toggle(event.currentTarget.open)}>
      <summary className={styles.block} {...getTestIdAttributes('share_my_device', { value: camera.name })}>
        <span className={styles.words}>
          <span className={text.bodyLarge}>{camera.name}</span>
          {(people.length === 0 || !isOpen) && (
            <span className={`${styles.second} ${text.bodyMedium}`}>
              {allowLineBreaksInEmailAddresses(summary.join(', ') || texts.shareCameraNoMySharedCameras)}
            </span>
          )}
        </span>
        <Icon of={ChevronDown} className={styles.arrow} />
      </summary>
      {isOpen && (
        <div className={styles.people}>
          {people.map(person => (
            <Person
              key={person.email}
              camera={camera}
              person={{
                ...person,
                accessRights: pending.get(camera.id)?.get(person.email) ?? person.accessRights,
              }}
              source={source}
              onRights={rights =>
                onPending(new Map(pending).set(camera.id, new Map(pending.get(camera.id)).set(person.email, rights)))
              }
            />
          ))}
          {hasRunningPlan(camera) && (
            <Button className={styles.add} onClick={addPeople}>
              {texts.shareMore}
            </Button>
          )}
        </div>
      )}
    </details>
  )
}

interface PersonProps extends Pick<SharedAccessPageArgs, 'source'> {
  readonly camera: AppCameraModel
  readonly person: SharedCameraEmailModel
  /**
   * Taken from the menu's own props, so that the two types can't drift apart.
   */
  readonly onRights: Parameters<typeof AccessRightsMenu>[0]['onChange']
}

function Person({ camera, person: { email, isAccepted, accessRights }, source, onRights }: PersonProps) {
  const bloc = useDependency(SharedAccessBloc)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const remove = async () => {
    // The base event is tracked when the dialog is about to open. The answer then adds a second
    // event with the same name and a suffix, either `_Cancel` or the name of the button.
    const event = getSharingAnalyticsEventName('removeAccess', source)
    analytics.track(event)
    const isSure = await feedback.dialog(ConfirmationDialog, {
      title: texts.removeTitle,
      message: texts.removeMessage(email, camera.name),
      action: texts.actionRemove,
      tone: 'danger',
    })
    if (!isSure) return analytics.track(`${event}_Cancel`)
    analytics.track(`${event}_${getUnshareButtonNameForAnalytics(source)}`, { 'User Email Id': email })
    const messages = { done: texts.removed(email, camera.name), failed: texts.notRemoved(email, camera.name) }
    // The row isn't removed here: the list is derived from the bloc's states and the camera, and
    // follows them.
    await feedback.change(bloc.unshare(camera, email), messages, { showsSuccess: true })
  }
  // There are three cases: `false` shows the pending note and the link button, `true` shows the
  // rights menu, and undefined shows neither. The remove button is there in all of them.
  return (
    <div className={styles.person}>
      <span className={styles.words} {...getTestIdAttributes('share_my_device_email', { value: email })}>
        <span className={text.bodyLarge}>{allowLineBreaksInEmailAddresses(email)}</span>
        {isAccepted === false && <span className={`${styles.second} ${text.bodyMedium}`}>{texts.pending}</span>}
      </span>
      {isAccepted === false && <LinkButton email={email} />}
      {isAccepted && (
        <AccessRightsMenu
          email={email}
          rights={accessRights}
          onOpen={() =>
            analytics.track(
              getSharingAnalyticsEventName('rights', source),
              getAccessRightsAnalyticsProperties(accessRights),
            )
          }
          onChange={onRights}
        />
      )}
      <IconButton
        icon={X}
        {...getTestIdAttributes('share_my_device_cancel', { value: email })}
        aria-label={texts.removeNamed(email)}
        onClick={() => void remove()}
      />
    </div>
  )
}

/**
 * Shares a link to the app with a person who hasn't accepted the invitation, perhaps because they don't have the app
 * yet.
 */
function LinkButton({ email }: Pick<SharedCameraEmailModel, 'email'>) {
  const sheet = useDependency(ShareSheet)
  const feedback = useDependency(Feedback)
  const send = async () => {
    // The link is the same for everyone and doesn't contain the address, which only marks the
    // button for tests.
    const result = await sheet.shareLink(`${AppConfig.webHost}${urlPathThatOpensApp}/home`)
    // Only these two results lead to a message. Any other one ends silently.
    if (result === 'copied') feedback.showMessage(texts.linkCopied, { staticText: true })
    if (result === 'unavailable') feedback.showMessage(texts.linkNotShared, { type: 'error', staticText: true })
  }
  return (
    <Button onClick={() => void send()} {...getTestIdAttributes('share_my_device_share', { value: email })}>
      {texts.actionSendLink}
    </Button>
  )
}
