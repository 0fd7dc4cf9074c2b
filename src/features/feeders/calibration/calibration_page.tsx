/*
 * Shows the screen that belongs to the current calibration step and turns the user's taps into
 * calls of `CalibrationBloc`. The bloc publishes the step, `useScreen` derives the view and up to
 * two buttons from it, and a tapped button changes the step through the bloc, which renders the
 * page again. Closing runs through `useHide`, which uses the same step to decide whether a
 * recalibration has to be canceled. The stored number of failures is shared work: the page raises
 * it on a retry or on closing, and the bloc reads it to choose the next step.
 */
import { Battery, CircleAlert, PackageOpen, Wheat } from 'lucide-react'
import { type ReactNode, useMemo } from 'react'
import { hopperSizes } from '../../../domain/devices/settings/setting_options'
import { useClosePageWithDevice, useUpToDateDevice } from '../../../domain/devices/use_device'
import { CalibrationUseCase } from '../../../domain/feeders/calibration_use_case'
import { ContactInfo } from '../../../domain/session/contact_info'
import { commonTexts } from '../../../kernel/common_texts'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import type { DependencyScope } from '../../../kernel/scope'
import { useObservableValue } from '../../../kernel/state'
import { AppNameAndVersion } from '../../../platform/app_name_and_version'
import { DeviceInfoManager } from '../../../platform/device_info'
import { openExternalUrl } from '../../../platform/external_links'
import { PreferenceStore } from '../../../storage/preference_store'
import text from '../../../theme/text.module.css'
import { NoticeDialog } from '../../../widgets/frames/confirmation_dialog'
import { EmptyFeeder } from '../../../widgets/icons/assets/calibration'
import { HopperFull } from '../../../widgets/icons/assets/feeder'
import { FeederIcon } from '../../../widgets/icons/device_icons'
import { Icon, type IconComponent } from '../../../widgets/icons/icon'
import { PickerWheel, PickerWheels } from '../../../widgets/pickers/picker_wheel'
import { Button } from '../../../widgets/touch/button'
import { useWarnIfFeederCommandBlocked } from '../card/use_warn_if_feeder_command_blocked'
import type { FeederCalibrationArgs } from '../feeders_routes'
import { useUserId } from '../planner/use_user_id'
import { CalibrationBloc, type CalibrationEvent, calibrationStepsWithRetry } from './calibration_bloc'
import styles from './calibration_page.module.css'
import { feederCalibrationTexts as texts } from './calibration_texts'
import { FeedTypeChoiceRow } from './feed_type_choice_row'
import {
  FeederInstructionPageFrame,
  FeederInstructionView,
  HopperMeasurementInProgressView,
} from './feeder_instruction_page_frame'
import { createSupportEmailUrl } from './support_mail'
import { createNoticeDialogArgs, useCalibrationDialogsAndAnalytics } from './use_calibration_dialogs_and_analytics'
import { useEnsureFeederConnection } from './use_ensure_feeder_connection'

/**
 * A missing `isRecalibration` means a first calibration, for which the bloc starts polling at once
 * and doesn't skip the first reported state.
 */
export const registerPageDependencies = (
  scope: DependencyScope,
  { camera, isRecalibration = false }: FeederCalibrationArgs,
) =>
  scope.bind(
    CalibrationBloc,
    get => new CalibrationBloc(camera, isRecalibration, get(CalibrationUseCase), get(PreferenceStore)),
  )

/** The content and buttons of a step. */
interface Screen {
  readonly view: ReactNode
  readonly action?: { readonly label: string; readonly run: () => void }
  readonly second?: { readonly label: string; readonly run: () => void }
}

/** Guides the user, who is at the feeder, through its calibration step by step. */
export default function FeederCalibrationPage({ close }: PageProps<FeederCalibrationArgs>) {
  const bloc = useDependency(CalibrationBloc)
  const feedback = useDependency(Feedback)
  const step = useObservableValue(bloc.step)
  useClosePageWithDevice(bloc.feeder)
  useEnsureFeederConnection(useUpToDateDevice(bloc.feeder), 'calibration', close)
  const track = useCalibrationDialogsAndAnalytics(close)
  const hide = useHide({ step, leave: close, track })
  const screen = useScreen({ step, leave: close, track })
  // Buttons need a connection, except in the step `failedSetEmptyLevel`: there, one button emails support and the other
  // ends this attempt.
  const run = (action: () => void) => () =>
    step === 'failedSetEmptyLevel' ? action() : void feedback.runIfConnected(action)
  return (
    <FeederInstructionPageFrame
      title={texts.calibration}
      onHide={hide}
      bottom={
        (screen.action || screen.second) && (
          <>
            {screen.action && (
              <Button look="filled" onClick={run(screen.action.run)}>
                {screen.action.label}
              </Button>
            )}
            {screen.second && <Button onClick={run(screen.second.run)}>{screen.second.label}</Button>}
          </>
        )
      }
    >
      {screen.view}
    </FeederInstructionPageFrame>
  )
}

interface StepContext {
  readonly step: CalibrationEvent
  readonly leave: () => void
  readonly track: ReturnType<typeof useCalibrationDialogsAndAnalytics>
}

/**
 * The steps that the user sees as "Step 1 of 5" and so on. Each consists of one or more steps of `CalibrationBloc`.
 */
const numberedSteps: readonly (readonly CalibrationEvent[])[] = [
  ['initialPage'],
  ['settingWeight'],
  ['emptyLevel', 'emptyLevelError', 'fullLevelEmptyLevel'],
  ['fillHopper'],
  ['fullLevel', 'fullLevelError', 'insufficientDistance'],
]
/** The numbered steps that remain if the old empty level stays: those for measuring the empty hopper are skipped. */
const stepsWithoutEmptyLevel = [0, 3, 4].map(at => numberedSteps[at] ?? [])

/**
 * Counts the step's position among the steps that apply. For `fullLevel`, this is 5 of 5 normally
 * and 3 of 3 if the old empty level stays. A step that isn't listed, such as `settingEmptyLevel`,
 * gives index -1 and thus 0, but the screens of those steps don't show the progress.
 */
function progressOf(step: CalibrationEvent, keepsOldEmptyLevel: boolean): string {
  // If the levels don't match, the user has to empty the hopper after all. Then all steps count again.
  const isShort = keepsOldEmptyLevel && stepsWithoutEmptyLevel.flat().includes(step)
  const numbered = isShort ? stepsWithoutEmptyLevel : numberedSteps
  return texts.stepOf(numbered.findIndex(steps => steps.includes(step)) + 1, numbered.length)
}

/**
 * Calls its hooks before the `switch`, because React needs the same hooks in the same order at
 * each render, whatever the step is. Each case returns, so a new step in `CalibrationEvent` needs
 * a case of its own here.
 */
function useScreen({ step, leave, track }: StepContext): Screen {
  const bloc = useDependency(CalibrationBloc)
  const feedback = useDependency(Feedback)
  const mailSupport = useSupportMail(track)
  const { isRecalibration, feeder } = bloc
  const warnIfBlocked = useWarnIfFeederCommandBlocked(feeder)
  // Starts a measurement for the step that was on screen when the button was tapped. The check for
  // a blocked command comes first, so a blocked tap neither counts as a failure nor starts a
  // request.
  const measure = async (startMeasurement: () => Promise<void>) => {
    if (await warnIfBlocked('measure')) return
    feedback.clearMessage()
    // A failure is counted when the user retries, not when it happens. The bloc shows a retry step
    // at a count of 0; the tap raises it to 1, and the next failure then leads to
    // `failedSetEmptyLevel` or `failedSetFullLevel`. This has to precede the request, because the
    // bloc subtracts 1 again if the request isn't delivered.
    if (calibrationStepsWithRetry.includes(step)) bloc.addErrors()
    const isStillHere = feedback.rememberPlace()
    try {
      await startMeasurement()
    } catch (error) {
      // Undelivered requests end up here; the bloc turns other failures into an error step. The
      // general message is left out if the second check reports a block.
      if (!(await warnIfBlocked('measure', isStillHere))) feedback.showFailure(error, texts.notStarted(feeder.name))
    }
  }
  const progress = progressOf(step, useObservableValue(bloc.keepsOldEmptyLevel))
  switch (step) {
    case 'settingWeight':
      return {
        view: <HopperSize progress={progress} />,
        action: {
          label: texts.next,
          run: () => {
            // The stored size may not be on the wheel, so the size that the wheel displays is the
            // one to confirm. If the wheel offered 50 and 100, a stored 75 would become 50.
            const size = sizeOnWheel(bloc.hopperSize.value)
            track('Calibrate_Hopper Size_confirm', { size })
            bloc.setHopperSize(size)
          },
        },
      }
    case 'emptyLevel':
    case 'emptyLevelError':
    // `fullLevelEmptyLevel` looks like a first attempt: the levels didn't match, but measuring the
    // empty hopper hasn't failed, so there is no error message and no failure is counted.
    case 'fullLevelEmptyLevel': {
      const { title, text: words, failed, action } = texts.emptyLevel
      const isRetry = step === 'emptyLevelError'
      return {
        view: (
          <FeederInstructionView
            image={EmptyFeeder}
            progress={progress}
            title={title}
            words={words}
            errorMessage={isRetry ? failed : undefined}
          />
        ),
        action: {
          label: isRetry ? commonTexts.actionTryAgain : action,
          run: () => {
            track(isRetry ? 'Set_Emptylevel_Try Again' : 'Calibration_Set Empty Level_confirm')
            void measure(() => bloc.sendEmptyLevel())
          },
        },
      }
    }
    // Offers no buttons. The page leaves this step when the bloc handles a new state or a failed
    // request.
    case 'settingEmptyLevel':
      return { view: <HopperMeasurementInProgressView words={texts.emptyLevel.waiting} /> }
    case 'fillHopper':
      return {
        view: (
          <FeederInstructionView
            image={HopperFull}
            progress={progress}
            title={texts.fillHopper.title}
            words={texts.fillHopper.text}
          >
            <FeedTypeChoiceRow
              feeder={feeder}
              onType={feedType => track('Calibration_Feed Type_selection', { feedType })}
            />
          </FeederInstructionView>
        ),
        action: {
          label: texts.next,
          run: () => {
            track('Calibration_Feed Type_Next')
            bloc.show('fullLevel')
          },
        },
      }
    case 'fullLevel':
    case 'fullLevelError':
    case 'insufficientDistance': {
      const { title, text: words, failed, tooClose, action } = texts.fullLevel
      const isRetry = step !== 'fullLevel'
      const errorMessage = step === 'insufficientDistance' ? tooClose : isRetry ? failed : undefined
      return {
        view: (
          <FeederInstructionView
            image={HopperFull}
            progress={progress}
            title={title}
            words={words}
            errorMessage={errorMessage}
          />
        ),
        action: {
          label: isRetry ? commonTexts.actionTryAgain : action,
          run: () => {
            track(isRetry ? 'Set_Full level_Try Again' : 'Calibration_Set Full Level_confirm')
            void measure(() => bloc.sendFullLevel())
          },
        },
      }
    }
    case 'settingFullLevel':
      return { view: <HopperMeasurementInProgressView words={texts.fullLevel.waiting} /> }
    case 'failedSetEmptyLevel':
      return {
        view: (
          <FeederInstructionView
            image={CircleAlert}
            title={texts.secondFailure.title}
            words={texts.secondFailure.text}
          />
        ),
        action: { label: texts.secondFailure.email, run: mailSupport },
        second: {
          label: isRecalibration ? texts.secondFailure.later : commonTexts.actionTryAgain,
          run: () => {
            track('Set_Emptylevel_second error_Try again Later')
            // Raises the count from 1 to 2, which ends this attempt. At 2, the bloc maps a
            // repeated error state to `initialPage` instead of showing this screen again, and the
            // next measurement resets the count to 0.
            bloc.addErrors()
            if (!isRecalibration) return bloc.show('initialPage')
            void bloc.cancelCalibration()
            leave()
            void feedback.dialog(NoticeDialog, createNoticeDialogArgs(texts.failedRecalibration))
          },
        },
      }
    case 'completed':
    case 'failedSetFullLevel':
      return { view: null }
    case 'initialPage': {
      const start = () => {
        track('Calibration_Prepare For Calibration_Next')
        bloc.show('settingWeight')
      }
      // Offered for a recalibration only, since a first calibration has no old empty level to
      // keep. It jumps to `fillHopper`, so the steps for the hopper size and the empty level are
      // left out.
      const skip = () => {
        track('My Hopper isn’t Empty')
        bloc.keepOldEmptyLevel()
      }
      return {
        view: <Preparation progress={progress} isRecalibration={isRecalibration} />,
        action: { label: texts.next, run: start },
        ...(isRecalibration && { second: { label: texts.recalibration.notEmpty, run: skip } }),
      }
    }
  }
}

function Preparation({ progress, isRecalibration }: { readonly progress: string; readonly isRecalibration: boolean }) {
  const { title, why } = isRecalibration ? texts.recalibration : texts.preparation
  const { battery, hopper, feed } = texts.preparation
  // Only a first calibration asks for the battery. The words also serve as React keys below, so no
  // two may be the same.
  const requirements: readonly (readonly [IconComponent, string])[] = [
    ...(isRecalibration ? [] : [[Battery, battery] as const]),
    [PackageOpen, hopper],
    [Wheat, feed],
  ]
  return (
    <FeederInstructionView image={FeederIcon} progress={progress} title={title} words={why}>
      <ul className={styles.needs}>
        {requirements.map(([icon, words]) => (
          <li key={words} className={text.bodyLarge}>
            <Icon of={icon} />
            {words}
          </li>
        ))}
      </ul>
    </FeederInstructionView>
  )
}

/**
 * Returns the hopper size to select on the wheel. If the wheel doesn't offer the size that the server has stored, this
 * is the next smaller one.
 */
const sizeOnWheel = (size: number): number => hopperSizes.findLast(pounds => pounds <= size) ?? hopperSizes[0] ?? size

/**
 * Each turn of the wheel stores the size at once, so there is no separate selection to keep in
 * sync, and the button of this step can read the size from the bloc. `hopperSizes` has to be in
 * ascending order, because `sizeOnWheel` takes the last size that isn't larger than the stored
 * one.
 */
function HopperSize({ progress }: { readonly progress: string }) {
  const bloc = useDependency(CalibrationBloc)
  const size = useObservableValue(bloc.hopperSize)
  const { title, text: words, unit } = texts.hopperSize
  const items = useMemo(() => hopperSizes.map(pounds => `${pounds} ${unit}`), [unit])
  return (
    <FeederInstructionView image={HopperFull} progress={progress} title={title} words={words}>
      <div className={styles.wheel}>
        <PickerWheels>
          <PickerWheel
            label={title}
            items={items}
            index={hopperSizes.indexOf(sizeOnWheel(size))}
            onChange={index => bloc.chooseHopperSize(hopperSizes[index] ?? size)}
          />
        </PickerWheels>
      </div>
    </FeederInstructionView>
  )
}

/** Analytics events for closing the page at each step. */
const hideEvents: Partial<Record<CalibrationEvent, string>> = {
  initialPage: 'Calibration_Prepare for calibration_Hide',
  settingWeight: 'Calibrate_Hopper Size_hide',
  emptyLevel: 'Calibration_Set Empty Level _Hide',
  settingEmptyLevel: 'Calibration_Setting Empty Level_Hide',
  fillHopper: 'Calibration_Feed Type_Hide',
  fullLevel: 'Calibration_Set Full Level_Hide',
  settingFullLevel: 'Calibration_Setting Full Level_Hide',
  failedSetEmptyLevel: 'Set_Emptylevel_second error_Hide',
}
/** Steps at which closing the page cancels a recalibration. */
const canceledSteps: readonly CalibrationEvent[] = [
  'settingEmptyLevel',
  'failedSetEmptyLevel',
  'emptyLevelError',
  'settingFullLevel',
  'fullLevelError',
  'fullLevelEmptyLevel',
  'insufficientDistance',
]

/**
 * Returns a function that closes the page. The user can continue a first calibration later. A recalibration is
 * canceled, and the old levels stay.
 */
function useHide({ step, leave, track }: StepContext): () => void {
  const bloc = useDependency(CalibrationBloc)
  const feedback = useDependency(Feedback)
  return () => {
    const event = hideEvents[step]
    if (event) track(event)
    // A retry step appears at a count of 0, so this makes it 2. Adding just 1 would let a first
    // calibration reopen with the second-failure screen if the feeder still reports the old
    // failure. At 2, it reopens with `initialPage`, and the next measurement starts counting from
    // 0.
    if (calibrationStepsWithRetry.includes(step)) bloc.addErrors(2)
    // This step appears at a count of 1, so the result is 2 here as well.
    if (step === 'failedSetEmptyLevel') bloc.addErrors()
    leave()
    // A first calibration ends here: the count stays for the next visit, and a running measurement
    // isn't canceled.
    if (!bloc.isRecalibration) return
    // At these two steps, a recalibration has already measured a new empty level that lacks its
    // full level, so it must be canceled. If the user kept the old empty level, nothing has been
    // measured yet.
    const isEmptied = !bloc.keepsOldEmptyLevel.value && (step === 'fillHopper' || step === 'fullLevel')
    // Discards the increments above, so the next recalibration starts without failures. It comes
    // before the `return` below because this also holds if nothing is canceled.
    bloc.reset()
    // At `settingWeight`, for example, no measurement is running, so there is nothing to cancel
    // and no dialog.
    if (!isEmptied && !canceledSteps.includes(step)) return
    void bloc.cancelCalibration()
    track('Calibration Incomplete Pop-up')
    void feedback.dialog(NoticeDialog, createNoticeDialogArgs(texts.failedRecalibration))
  }
}

function useSupportMail(track: StepContext['track']): () => void {
  const { feeder } = useDependency(CalibrationBloc)
  const feedback = useDependency(Feedback)
  // Read in advance: Safari only opens another app right after the tap.
  const accountId = useUserId()
  const app = useDependency(AppNameAndVersion)
  const phone = useDependency(DeviceInfoManager)
  const write = async () => {
    track('Set_Emptylevel_second error_Customer Support')
    // The values for the mail are collected while rendering, so no `await` stands between the tap
    // and this call.
    const isOpened = await openExternalUrl(createSupportEmailUrl(feeder, { accountId, app, phone }))
    if (!isOpened) feedback.showMessage(texts.secondFailure.noEmailClient(ContactInfo.email), { staticText: true })
  }
  return () => void write()
}
