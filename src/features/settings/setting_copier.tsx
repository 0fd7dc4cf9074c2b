/*
 * Copies a saved setting value from one camera to others and reports the outcome. There are two
 * ways in: the panel below the editor, whose onSave starts copying in the background, and the
 * offer after saving, which opens CopyDialog. Both build a CamerasToCopySettingTo, which holds the
 * user's selection, and meet in #copyToChosen, which makes sure that the list of cameras is loaded
 * before #copy sends anything. A flag set by onSave keeps offer silent, so for one edit
 * createPanel, onSave and offer have to run in that order.
 */
import type { ReactNode } from 'react'
import { useServerData } from '../../cloud/use_server_data'
import type { CameraSettingsModel } from '../../domain/devices/settings/copy_to_other_cameras/multicam_use_case'
import type { Settings } from '../../domain/devices/settings/settings'
import { commonTexts } from '../../kernel/common_texts'
import type { DialogProps, Feedback } from '../../kernel/feedback'
import { useObservableValue } from '../../kernel/state'
import { ConfirmationDialog } from '../../widgets/frames/confirmation_dialog'
import { DialogTextButton, PlainDialog } from '../../widgets/frames/dialog_frames'
import type { SettingEditorExtraPanel } from '../../widgets/setting_rows/editable_setting_row'
import { CamerasToCopySettingTo } from './cameras_to_copy_setting_to'
import { CopySettingPanel } from './copy_setting_panel'
import type { CopySettingResult, SettingsBloc } from './settings_bloc'
import { settingsTexts as texts } from './settings_texts'

type Targets = readonly CameraSettingsModel[]

/**
 * The functions are taken out of this object before they are called, so an implementation can't
 * rely on `this`.
 */
export interface CopyableSetting<T> {
  readonly title: string
  readonly setting: Settings
  readonly note?: string | undefined
  readonly textOf: (value: T) => string
  readonly currentValueOf: (target: CameraSettingsModel) => string
  readonly copy: (value: T, targets: Targets) => Promise<CopySettingResult>
}

/**
 * Lets the user copy the value of a setting to other cameras. The user chooses the cameras in a panel below the editor,
 * or in a dialog that is offered after saving.
 */
export class SettingCopier<T> {
  /** Whether the value is copied because of a choice in the editor, so that it needn't be offered after saving. */
  #isCopiedInEditor = false

  constructor(
    private readonly setting: CopyableSetting<T>,
    private readonly bloc: SettingsBloc,
    private readonly feedback: Feedback,
    private readonly track: (event: string, targets: Targets) => void,
  ) {}

  /**
   * Each panel starts with a new selection and clears the flag of the previous edit. Otherwise an
   * earlier copy would suppress the offer after this save.
   */
  readonly createPanel = (): SettingEditorExtraPanel<T> => {
    const choice = this.#createChoice()
    this.#isCopiedInEditor = false
    return {
      view: chosen => this.#createView(choice, chosen),
      onSave: value => {
        // Set before copying starts, and not waited for, so that offer already finds it. It
        // records that copying was turned on, even if no camera turns out to be selected.
        this.#isCopiedInEditor = choice.isOn.value
        void this.#copyToChosen(value, choice)
      },
      onCancel: () => {
        // An abandoned edit is tracked as a cancelled copy only if cameras were selected.
        if (choice.targets.length > 0) this.track('Export Setting_Cancel', choice.targets)
      },
    }
  }

  /** Confirms that the value is saved, and offers to copy it. */
  offer(value: T): void {
    if (this.#isCopiedInEditor) return
    const action = { label: texts.copyOffer, onTap: () => void this.#chooseCameras(value) }
    this.feedback.showMessage(texts.saved(this.setting.title), { type: 'successful', action })
  }

  #createChoice(): CamerasToCopySettingTo {
    return new CamerasToCopySettingTo(this.bloc, this.setting.setting, this.track)
  }

  #createView(choice: CamerasToCopySettingTo, chosen: T | undefined, isStandalone = false): ReactNode {
    const { textOf, currentValueOf, note } = this.setting
    return (
      <CopySettingPanel
        choice={choice}
        chosen={chosen === undefined ? '' : textOf(chosen)}
        currentValueOf={currentValueOf}
        note={note}
        isStandalone={isStandalone}
      />
    )
  }

  async #chooseCameras(value: T): Promise<void> {
    const choice = this.#createChoice()
    // #copyToChosen does nothing for a choice that is off, so this has to happen before the
    // dialog's choice reaches it.
    choice.setOn(true)
    const dialog = { title: this.setting.title, choice, view: this.#createView(choice, value, true) }
    const isConfirmed = await this.feedback.dialog(CopyDialog, dialog, { closesOnOutsideTap: false })
    // Only the copy button closes the dialog with true. The cancel button closes it without a
    // value, which ends in the tracking below.
    if (isConfirmed) await this.#copyToChosen(value, choice)
    else this.track('Export Setting_Cancel', choice.targets)
  }

  /**
   * Copies the value to the selected cameras. If the list of cameras is still loading when the user saves, waits for
   * the list and asks for confirmation.
   */
  async #copyToChosen(value: T, choice: CamerasToCopySettingTo): Promise<void> {
    if (!choice.isOn.value) return
    const { bloc, feedback } = this
    const { title, textOf } = this.setting
    // Remembered before the first await, so that it can tell later whether the user went elsewhere
    // while the list was loading.
    const isStillHere = feedback.rememberPlace()
    // Kept from before the loading, because afterwards the list is there in either case and the
    // branch below couldn't tell that the user saved without having seen it.
    const wereCamerasLoaded = bloc.candidates.value.data !== undefined
    if (!wereCamerasLoaded) {
      const { status } = await bloc.candidates.load()
      if (status === 'failed') return feedback.showMessage(texts.copyNotLoaded(title), { type: 'error' })
    }
    // Read only now, because a selection taken before the list was loaded couldn't include its
    // cameras.
    const { targets } = choice
    if (!wereCamerasLoaded) {
      if (targets.length === 0) return feedback.showMessage(texts.copyNobody)
      // A user who has left gets a message instead of a question. Its action starts over with a
      // new selection in the dialog.
      if (!isStillHere()) {
        const action = { label: texts.copyOffer, onTap: () => void this.#chooseCameras(value) }
        return feedback.showMessage(texts.copyOpen(title), { action })
      }
      const question = {
        title: texts.copyQuestion(title),
        message: texts.copyQuestionMessage(textOf(value), targets.length),
        action: texts.actionCopy,
      }
      if (!(await feedback.dialog(ConfirmationDialog, question))) return this.track('Export Setting_Cancel', targets)
    }
    // Guarantees #copy a non-empty list. With an empty one, 0 refusals among 0 targets would count
    // as a refusal by all.
    if (targets.length > 0) await this.#copy(value, targets)
  }

  async #copy(value: T, targets: Targets): Promise<void> {
    const { bloc, feedback, track } = this
    const { title, copy } = this.setting
    feedback.clearMessage()
    // Taken anew, because loading and a question may have come before. It decides whether several
    // refusals open a dialog at once or only a message that leads to it.
    const isStillHere = feedback.rememberPlace()
    track('Export Setting_Save', targets)
    // The handler reports the failure itself and returns nothing, so the result is undefined and
    // the method ends right after it.
    const result = await copy(value, targets).catch(error => {
      void bloc.candidates.reload()
      track('Export Setting_Save_Failed', targets)
      feedback.showFailure(error, texts.copyFailedAll(title))
    })
    if (!result) return
    const { refused, isWaiting } = result
    // A waiting copy has no final answers yet, so neither success nor failure is tracked.
    if (isWaiting) return feedback.showMessage(texts.copyWaiting(title, targets.length), { force: true })
    // With 3 targets, 1 refusal names that camera, 2 lead to the list and 3 give the general
    // error. A single target that refuses also gets the general error, because that case is tested
    // first. A partial refusal is tracked as a success.
    const haveAllRefused = refused.length === targets.length
    track(haveAllRefused ? 'Export Setting_Save_Failed' : 'Export Setting_Save_Success', targets)
    const [first] = refused
    if (!first) feedback.showMessage(texts.copied(title, targets.length), { type: 'successful' })
    else if (haveAllRefused) feedback.showMessage(texts.copyFailedAll(title), { type: 'error' })
    else if (refused.length === 1) {
      feedback.showMessage(texts.copyFailedOne(title, first.camera.name), { type: 'error' })
    } else {
      const show = () => void feedback.dialog(RefusedDialog, { title, names: refused.map(each => each.camera.name) })
      if (isStillHere()) return show()
      const action = { label: texts.copyFailedShow, onTap: show }
      feedback.showMessage(texts.copyFailedSomeLate(title, refused.length), { type: 'error', action })
    }
  }
}

interface CopyDialogArgument {
  readonly title: string
  readonly choice: CamerasToCopySettingTo
  readonly view: ReactNode
}

function CopyDialog({ argument: { title, choice, view }, close }: DialogProps<CopyDialogArgument, true>) {
  const deselected = useObservableValue(choice.deselected)
  const candidates = useServerData(choice.bloc.candidates)
  // While the list is loading, the copy button stays enabled, and #copyToChosen then waits for the
  // list and asks again. Once it is loaded, 4 matching cameras with 4 deselected disable the
  // button, and so does having no matching camera, since 0 >= 0.
  const isNoneSelected = candidates.data !== undefined && deselected.size >= choice.matching.length
  return (
    <PlainDialog
      title={texts.copyQuestion(title)}
      actions={
        <>
          <DialogTextButton label={commonTexts.actionCancel} onPressed={() => close()} />
          <DialogTextButton label={texts.actionCopy} isDisabled={isNoneSelected} onPressed={() => close(true)} />
        </>
      }
    >
      {view}
    </PlainDialog>
  )
}

interface RefusedCopies {
  readonly title: string
  readonly names: readonly string[]
}

/** Lists the cameras that didn't accept a value, if they are too many for a message. */
function RefusedDialog({ argument: { title, names }, close }: DialogProps<RefusedCopies>) {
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
