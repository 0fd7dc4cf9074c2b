import { createContext, type ReactNode, useContext, useRef } from 'react'
import { filter, firstValueFrom } from 'rxjs'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import type { RecordChange } from '../../domain/devices/device_record_use_case'
import type { CameraSettingsModel } from '../../domain/devices/settings/multicam_use_case'
import { defaultSettingsOf } from '../../domain/devices/settings/setting_factory'
import type { SettingDevice, Settings } from '../../domain/devices/settings/settings'
import { SettingsChanges } from '../../domain/devices/settings/settings_changes'
import type { SettingsMember, SettingsModel, SettingValue } from '../../domain/devices/settings/settings_model'
import { commonTexts } from '../../kernel/common_texts'
import { type DialogProps, Feedback } from '../../kernel/feedback'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { DialogTextButton, PlainDialog } from '../../widgets/frames/dialog_frames'
import { QuestionDialog } from '../../widgets/frames/question_dialog'
import type { EditableProps, EditorPanel } from '../../widgets/setting_rows/edit_row'
import { CopyChoice } from './copy_choice'
import { CopyPanel } from './copy_panel'
import { multicamAnalyticsProperties, settingsAnalyticsProperties } from './settings_analytics'
import { type CopyResult, SettingsBloc, type ShownSettings } from './settings_bloc'
import { settingsTexts as texts } from './settings_texts'

interface SettingsView {
  readonly camera: AppCameraModel
  readonly device: SettingDevice
  /** Unknown until they have come. Then the device can't be asked what it has, either. */
  readonly shown: ShownSettings | undefined
  readonly unsentOnRecord: RecordChange
  /** Whether a setting has its row, as the device is and is set. */
  readonly shows: (setting: Settings) => boolean
  /** Without a connection one can only look. */
  readonly canChange: boolean
}

export const SettingsContext = createContext<SettingsView | undefined>(undefined)

export function useSettingsView(): SettingsView {
  const view = useContext(SettingsContext)
  if (!view) throw new Error('A setting stands outside the settings')
  return view
}

/** "camera", "feeder" or "weather station" */
export const deviceWord = ({ model }: AppCameraModel): string => texts.device[deviceTypeOf(model)]

/** How a row's value stands in the record, and how it is told. */
export interface Setting<T> {
  readonly name: string
  readonly members: readonly SettingsMember[]
  readonly read: (settings: SettingsModel) => T | undefined
  readonly write: (value: T) => SettingsModel
  readonly textOf: (value: T) => string
  /** What it is copied as. Without it, it is the device's own affair. */
  readonly copiedAs?: Settings
  /** What other cameras get along with it, as this one has it. */
  readonly copiedWith?: readonly SettingsMember[]
  readonly copyNote?: string | undefined
  readonly hint?: string | undefined
}

/** A setting that is one member of the record. */
export const member = <Member extends SettingsMember>(
  name: Member,
): Pick<Setting<SettingValue<Member>>, 'members' | 'read' | 'write'> => ({
  members: [name],
  read: settings => settings[name] as SettingValue<Member> | undefined,
  write: value => ({ [name]: value }),
})

type RowProps<T> = Pick<
  EditableProps<T>,
  'name' | 'value' | 'defaultValue' | 'onChange' | 'hint' | 'isEnabled' | 'panel'
> & { readonly textOf: (value: T) => string }

/** All that the row of a setting needs to show, save and copy it. */
export function useSetting<T extends {}>(setting: Setting<T>): RowProps<T> {
  const bloc = useInstance(SettingsBloc)
  const { device, canChange } = useSettingsView()
  const { name, read, write, textOf, copiedAs, copiedWith = [] } = setting
  const copy = useCopy()
  const delivery = useDelivery(setting.members)
  const value = read(device.settings)
  const copying =
    copiedAs &&
    copy({
      title: name,
      setting: copiedAs,
      note: setting.copyNote,
      textOf,
      presentOf: ({ settings }) => {
        const present = read(settings)
        return present === undefined ? '' : textOf(present)
      },
      run: (value, targets) => {
        const along = Object.fromEntries(copiedWith.map(each => [each, device.settings[each]]))
        return bloc.copy({ ...along, ...write(value) }, targets)
      },
    })
  return {
    name,
    value,
    // What a device of such a kind is set to at first, the app can only guess.
    defaultValue: device.factory.isGeneral && value === undefined ? undefined : read(defaultSettingsOf(device.factory)),
    textOf,
    isEnabled: canChange,
    hint: delivery ?? setting.hint,
    onChange: async chosen => {
      await bloc.save(write(chosen))
      const isUnsent = setting.members.some(each => bloc.settings.value.data?.unsent.includes(each))
      if (!isUnsent) copying?.offer(chosen)
    },
    panel: copying?.panel,
  }
}

/** Said of what stands on the device's record while it waits for a better line. */
export function useUnsentOnRecord(member: keyof RecordChange): string | undefined {
  const words = useUnsentWords()
  return useSettingsView().unsentOnRecord[member] === undefined ? undefined : words
}

const useUnsentWords = (): string =>
  useValue(useInstance(SettingsChanges).isKept) ? texts.unsent : texts.unsentOnFullPhone

/** What has become of the last change, as long as there is something to tell. */
function useDelivery(members: readonly SettingsMember[]): string | undefined {
  const { camera, shown } = useSettingsView()
  const unsentWords = useUnsentWords()
  const concerns = (changed: readonly SettingsMember[]) => members.some(each => changed.includes(each))
  if (!shown) return undefined
  if (concerns(shown.unsent)) return unsentWords
  if (concerns(shown.refused)) return texts.refused(deviceWord(camera))
  return concerns(shown.onTheWay) ? texts.waiting(deviceWord(camera)) : undefined
}

interface Copying<T> {
  readonly title: string
  readonly setting: Settings
  readonly note?: string | undefined
  readonly textOf: (value: T) => string
  readonly presentOf: (target: CameraSettingsModel) => string
  readonly run: (value: T, targets: readonly CameraSettingsModel[]) => Promise<CopyResult>
}

/** How a value gets to other cameras: in a panel under its editor, or by what is offered once it is saved. */
export function useCopy() {
  const bloc = useInstance(SettingsBloc)
  const feedback = useInstance(Feedback)
  const analytics = useInstance(AnalyticsUseCase)
  const { camera, device } = useSettingsView()
  /** Whether the user has just sent it along with the change itself. */
  const isAlong = useRef(false)

  return <T,>({ title, setting, note, textOf, presentOf, run }: Copying<T>) => {
    if (!bloc.canCopy) return undefined
    const track = (event: string, targets: readonly CameraSettingsModel[]) => {
      const models = targets.map(target => target.camera.model)
      analytics.track(event, multicamAnalyticsProperties(camera, device.settings, models))
    }
    const copy = async (value: T, targets: readonly CameraSettingsModel[]) => {
      feedback.forgetMessage()
      const isStillHere = feedback.rememberPlace()
      track('Export Setting_Save', targets)
      const result = await run(value, targets).catch(error => {
        void bloc.loadCandidates()
        track('Export Setting_Save_Failed', targets)
        feedback.showFailure(error, texts.copyFailedAll(title))
      })
      if (!result) return
      const { refused, isWaiting } = result
      if (isWaiting) {
        feedback.showMessage(texts.copyWaiting(title, targets.length), { force: true })
        return
      }
      const isAll = refused.length === targets.length
      track(isAll ? 'Export Setting_Save_Failed' : 'Export Setting_Save_Success', targets)
      const [first] = refused
      if (!first) feedback.showMessage(texts.copied(title, targets.length), { type: 'successful' })
      else if (isAll) feedback.showMessage(texts.copyFailedAll(title), { type: 'error' })
      else if (refused.length === 1) {
        feedback.showMessage(texts.copyFailedOne(title, first.camera.name), { type: 'error' })
      } else {
        const show = () => void feedback.dialog(RefusedDialog, { title, names: refused.map(each => each.camera.name) })
        if (isStillHere()) show()
        else {
          const action = { label: texts.copyFailedShow, onTap: show }
          feedback.showMessage(texts.copyFailedSomeLate(title, refused.length), { type: 'error', action })
        }
      }
    }
    /** Who saves before the cameras have come has not seen them, and is asked once they are there. */
    const save = async (value: T, choice: CopyChoice) => {
      if (!choice.isOn.value) return
      const isStillHere = feedback.rememberPlace()
      const isSeen = bloc.candidates.value?.data !== undefined
      if (!isSeen) {
        const { status } = await firstValueFrom(bloc.candidates.pipe(filter(isSettled)))
        if (status === 'failed') return feedback.showMessage(texts.copyNotLoaded(title), { type: 'error' })
      }
      const { targets } = choice
      if (!isSeen) {
        if (targets.length === 0) return feedback.showMessage(texts.copyNobody)
        if (!isStillHere()) {
          const action = { label: texts.copyOffer, onTap: () => void chooseCameras(value) }
          return feedback.showMessage(texts.copyOpen(title), { action })
        }
        const question = {
          title: texts.copyQuestion(title),
          message: texts.copyQuestionMessage(textOf(value), targets.length),
          action: texts.actionCopy,
        }
        if (!(await feedback.dialog(QuestionDialog, question))) return track('Export Setting_Cancel', targets)
      }
      if (targets.length > 0) await copy(value, targets)
    }
    const panel = (): EditorPanel<T> => {
      const choice = new CopyChoice(bloc, setting, track)
      isAlong.current = false
      return {
        view: chosen => (
          <CopyPanel
            choice={choice}
            chosen={chosen === undefined ? '' : textOf(chosen)}
            presentOf={presentOf}
            note={note}
          />
        ),
        onSave: value => {
          isAlong.current = choice.isOn.value
          void save(value, choice)
        },
        onCancel: () => {
          if (choice.targets.length > 0) track('Export Setting_Cancel', choice.targets)
        },
      }
    }
    const chooseCameras = async (value: T) => {
      const choice = new CopyChoice(bloc, setting, track)
      choice.turn(true)
      const view = <CopyPanel choice={choice} chosen={textOf(value)} presentOf={presentOf} note={note} isAlone />
      const isWanted = await feedback.dialog(CopyDialog, { title, choice, view }, { closesOnTapBeside: false })
      if (isWanted) await save(value, choice)
      else track('Export Setting_Cancel', choice.targets)
    }
    const offer = (value: T) => {
      if (isAlong.current) return
      const action = { label: texts.copyOffer, onTap: () => void chooseCameras(value) }
      feedback.showMessage(texts.saved(title), { type: 'successful', action })
    }
    return { panel, offer }
  }
}

interface Copy {
  readonly title: string
  readonly choice: CopyChoice
  readonly view: ReactNode
}

function CopyDialog({ argument: { title, choice, view }, close }: DialogProps<Copy, true>) {
  const left = useValue(choice.left)
  const candidates = useValue(choice.bloc.candidates)
  const isNobodyLeft = candidates?.data !== undefined && left.size >= choice.matching.length
  return (
    <PlainDialog
      title={texts.copyQuestion(title)}
      actions={
        <>
          <DialogTextButton label={commonTexts.actionCancel} onPressed={() => close()} />
          <DialogTextButton label={texts.actionCopy} isDisabled={isNobodyLeft} onPressed={() => close(true)} />
        </>
      }
    >
      {view}
    </PlainDialog>
  )
}

type Candidates = SettingsBloc['candidates']['value']

const isSettled = (candidates: Candidates): candidates is NonNullable<Candidates> =>
  candidates !== undefined && candidates.status !== 'loading'

interface Refused {
  readonly title: string
  readonly names: readonly string[]
}

/** Too many to name in passing. */
function RefusedDialog({ argument: { title, names }, close }: DialogProps<Refused>) {
  return (
    <PlainDialog
      title={texts.copyFailedSome(names.length)}
      actions={<DialogTextButton label={commonTexts.actionOk} onPressed={() => close()} />}
    >
      {texts.copyFailedSomeMessage(title)}
      <ul>
        {names.map(name => (
          <li key={name}>{name}</li>
        ))}
      </ul>
    </PlainDialog>
  )
}

/** Tells what the user does here, with what is known of the device. */
export function useSettingsTracking() {
  const analytics = useInstance(AnalyticsUseCase)
  const { camera, device } = useSettingsView()
  return (event: string, more: Readonly<Record<string, string>> = {}) =>
    analytics.track(event, { ...settingsAnalyticsProperties(camera, device.settings), ...more })
}
