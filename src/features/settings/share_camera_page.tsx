import { X } from 'lucide-react'
import { useCallback, useState } from 'react'
import { CameraSharingUseCase } from '../../domain/devices/camera_sharing_use_case'
import { LocalCamerasUseCase } from '../../domain/devices/local_cameras_use_case'
import { Feedback } from '../../kernel/feedback'
import { useInstance, useLeaveGuard } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import { useValue } from '../../kernel/state'
import { AccessRightsType } from '../../models/camera/access_rights'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import text from '../../theme/text.module.css'
import { validateAll } from '../../utils/text_field_validator'
import { SuggestionField } from '../../widgets/fields/suggestion_field'
import { Menu, MenuItem } from '../../widgets/frames/menu'
import { ModeBanner } from '../../widgets/frames/mode_banner'
import { PageFrame } from '../../widgets/frames/page_frame'
import { QuestionDialog } from '../../widgets/frames/question_dialog'
import { Button, IconButton } from '../../widgets/touch/button'
import type { ShareCameraArgs } from './settings_routes'
import { settingsTexts as texts } from './settings_texts'
import styles from './share_camera_page.module.css'

type People = ReadonlyMap<string, AccessRightsType>

const isSame = (one: string, other: string) => one.toLowerCase() === other.toLowerCase()

/** Lets more people see one camera, each with rights of their own. Nobody is told before the user shares. */
export default function ShareCameraPage({ argument, close }: PageProps<ShareCameraArgs, boolean>) {
  const sharing = useInstance(CameraSharingUseCase)
  const feedback = useInstance(Feedback)
  const cameras = useValue(useInstance(LocalCamerasUseCase).cameras.records) ?? []
  const camera = cameras.find(({ id }) => id === argument.camera.id) ?? argument.camera
  const [people, setPeople] = useState<People>(new Map())
  const [typed, setTyped] = useState('')
  const [isAsked, setIsAsked] = useState(false)
  const [isSharing, setIsSharing] = useState(false)
  const reason = refusalOf(typed.trim(), camera)

  const isUnsent = (people.size > 0 || typed.trim() !== '') && !isSharing
  useLeaveGuard(
    useCallback(
      async () => !isUnsent || (await feedback.dialog(QuestionDialog, texts.discardShare)) === true,
      [isUnsent, feedback],
    ),
  )

  const add = (email: string, rights: AccessRightsType = 'viewOnly') => setPeople(new Map([...people, [email, rights]]))
  const remove = (email: string) => setPeople(new Map([...people].filter(([each]) => each !== email)))
  const share = async () => {
    setIsAsked(true)
    if (reason && typed.trim()) return
    // Who types one address and shares means that one.
    const all: People = typed.trim() ? new Map([...people, [typed.trim(), 'viewOnly']]) : people
    setPeople(all)
    setTyped('')
    setIsSharing(true)
    try {
      for (const rights of AccessRightsType.members.toReversed()) {
        const emails = [...all].filter(([, each]) => each === rights).map(([email]) => email)
        if (emails.length === 0) continue
        await sharing.setAccessRights(new Map([[camera.id, rights]]), emails)
        // Who has been told already isn't told again when the others fail.
        setPeople(left => new Map([...left].filter(([, each]) => each !== rights)))
      }
      feedback.showMessage(texts.shared(camera.name), { type: 'successful' })
      close(true)
    } catch (error) {
      feedback.showFailure(error, texts.notShared)
      setIsSharing(false)
    }
  }
  return (
    <PageFrame
      title={texts.shareTitle}
      banner={<ModeBanner />}
      bottom={
        <Button
          look="filled"
          disabled={people.size === 0 && !typed.trim()}
          isWorking={isSharing}
          onClick={() => void share()}
          data-testid="settings_share"
        >
          {texts.actionShare}
        </Button>
      }
    >
      <p className={`${styles.about} ${text.bodyMedium}`}>{texts.shareAbout(camera.name)}</p>
      <div className={styles.field}>
        <SuggestionField
          label={texts.email}
          type="email"
          inputMode="email"
          autoCapitalize="none"
          value={typed}
          onValue={value => {
            setIsAsked(false)
            setTyped(value)
          }}
          suggestions={peopleKnown(cameras).filter(email => !refusalOf(email, camera) && !people.has(email))}
          canAdd={typed.trim() !== '' && !reason}
          onAdd={email => add(email)}
          onRefused={() => setIsAsked(true)}
          // Half an address isn't wrong yet.
          error={isAsked || reason !== texts.emailRule ? reason : undefined}
          readOnly={isSharing}
        />
      </div>
      {[...people].map(([email, rights]) => (
        <div key={email} className={styles.person}>
          <span className={text.bodyLarge}>{email}</span>
          <Menu
            button={
              <Button disabled={isSharing} aria-label={texts.rightsOf(email, texts.rights[rights])}>
                {texts.rights[rights]}
              </Button>
            }
          >
            {AccessRightsType.members.toReversed().map(each => (
              <MenuItem
                key={each}
                label={texts.rights[each]}
                second={texts.rightsHint[each]}
                onChoose={() => add(email, each)}
              />
            ))}
          </Menu>
          <IconButton icon={X} aria-label={texts.leaveOut(email)} disabled={isSharing} onClick={() => remove(email)} />
        </div>
      ))}
    </PageFrame>
  )
}

/** Why the camera can't be shared with an address. */
function refusalOf(email: string, { sharedWith, email: owner }: AppCameraModel): string | undefined {
  if (email === '') return undefined
  if (validateAll(['email'], email)) return texts.emailRule
  if (isSame(email, owner)) return texts.emailOwn
  return sharedWith.some(each => isSame(each, email)) ? texts.emailShared : undefined
}

/** Those who see one of the user's other devices. */
const peopleKnown = (cameras: readonly AppCameraModel[]): readonly string[] =>
  [...new Set(cameras.filter(({ isForeign }) => !isForeign).flatMap(({ sharedWith }) => sharedWith))].toSorted()
