/*
 * Edits one feeding time and saves it, in one of three modes: the first time of a new program, a
 * further time of an existing program, or a change to an existing time. All choices live in one
 * form value, which the parts of the page display and replace through callbacks. Saving converts
 * that value with `buildTimeSlot` and hands it to the bloc, along with what earlier attempts have
 * sent. The leave guard and the running save share the saving flag and a ref, so that the user can
 * leave while the request continues. The page also closes if the server's data no longer contains
 * what is being edited.
 */
import { Clock, Minus, Plus, Sunrise, Sunset } from 'lucide-react'
import { type ReactNode, useEffect, useId, useRef, useState } from 'react'
import { useStoredServerData } from '../../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { useUpToDateDevice } from '../../../domain/devices/use_device'
import {
  getFeedingProgramAnalyticsProperties,
  getFeedingTimeAnalyticsProperties,
} from '../../../domain/feeders/feeder_analytics'
import { feedingDurationRangeSeconds } from '../../../domain/feeders/feeder_choices'
import { FeederProgramUseCase } from '../../../domain/feeders/feeder_program_use_case'
import { Feedback } from '../../../kernel/feedback'
import {
  useCheckIfPageIsOnTop,
  useDependency,
  useOnPageOpen,
  usePageLeaveGuard,
  useRouter,
} from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import {
  type FeederProgramModel,
  type FeederProgramTimeSlot,
  FeedingDay,
  FeedingSpeed,
} from '../../../models/feeders/feeder_program'
import { hasValidLocation } from '../../../models/location_coordinates'
import text from '../../../theme/text.module.css'
import { formatShortTimeOfDay } from '../../../utils/date_formats'
import { isDeepEqual } from '../../../utils/is_deep_equal'
import { ConfirmationDialog } from '../../../widgets/frames/confirmation_dialog'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { Icon, type IconComponent } from '../../../widgets/icons/icon'
import { TimePickerDialog } from '../../../widgets/pickers/time_picker_dialog'
import { Button } from '../../../widgets/touch/button'
import { type FeedingTimeArgs, feedingProgramRoute } from '../feeders_routes'
import { feedingSpeedTexts } from '../feeding_speed_texts'
import { FeederProgramBloc } from './feeder_program_bloc'
import { abbreviateFeedingWeekday, formatEstimatedFeedingTime, getWeekdaysInCalendarOrder } from './feeding_time'
import {
  buildTimeSlot,
  defaultAdditionalFeedingTime,
  defaultFirstFeedingTime,
  type FeedingTimeFormValues,
  fillFromTimeSlot,
  getFeedingTimeChangeEventName,
  type TimeSlotSelection,
} from './feeding_time_form_values'
import styles from './feeding_time_page.module.css'
import { feederPlannerTexts as texts } from './planner_texts'
import { useHoldToRepeat } from './use_hold_to_repeat'

/** Editor of a feeding time. All choices are on one page, with controls that are large enough for gloves. */
export default function FeedingTimePage({ argument: { camera, target }, close }: PageProps<FeedingTimeArgs>) {
  const feeder = useUpToDateDevice(camera)
  const bloc = useDependency(FeederProgramBloc)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const router = useRouter()
  const isOnTop = useCheckIfPageIsOnTop()
  const isNewProgram = 'newProgram' in target
  // Together with `isNewProgram`, this tells the three modes apart: without a slot, the page adds
  // a feeding time, either to a new program or to an existing one.
  const slot = isNewProgram ? undefined : target.slot
  // Has no setter, so it stays as it was on the first render and `isChanged` has a fixed point of
  // comparison. The first time of a new program starts at 0:00 with 8 seconds, a further one at
  // 12:00 with 6 seconds.
  const [initial] = useState(() =>
    slot ? fillFromTimeSlot(slot) : isNewProgram ? defaultFirstFeedingTime : defaultAdditionalFeedingTime,
  )
  const [time, setTime] = useState<FeedingTimeFormValues>(initial)
  const [isSaving, setIsSaving] = useState(false)
  // Compares by content, so going from 'mid' to 'low' and back to 'mid' counts as unchanged again.
  const isChanged = !isDeepEqual(time, initial)
  const programs = useDependency(FeederProgramUseCase)
  // A snapshot from the first render that isn't updated later. A program that a seemingly failed
  // attempt has added is therefore not in it.
  const [existingPrograms] = useState(() => programs.programs.value ?? [])
  useCloseIfDeleted(isNewProgram ? undefined : target.program, slot, close)
  /**
   * Feeding times that the page has tried to save. The server may have saved them even if the attempt seemed to fail,
   * so a retry must not add them again.
   */
  const tried = useRef<readonly FeederProgramTimeSlot[]>([])

  // Events about an existing time describe only the feeder. For a new time they also carry the
  // form's values, with the clock time unpadded: hour 6 and minute 5 give "6:5".
  const track = (event: string) => {
    if (slot) return analytics.track(event, getFeedingProgramAnalyticsProperties(feeder))
    const { hour, minute } = time.time
    analytics.track(event, getFeedingTimeAnalyticsProperties(feeder, { ...time, time: `${hour}:${minute}` }))
  }
  useOnPageOpen(() => {
    const event = isNewProgram ? 'AddProgram_Add Feeding Time' : 'ProgramManagement_Add FeedingTime'
    analytics.track(event, getFeedingTimeAnalyticsProperties(feeder))
  })
  /** Whether the user has left the page while it was saving. If so, a message tells them when saving has succeeded. */
  const hasLeft = useRef(false)
  usePageLeaveGuard(async () => {
    if (isSaving) {
      // A ref rather than state, because the `save` call that is already running must see the new
      // value after its `await`.
      hasLeft.current = true
      return true
    }
    // A new program has at least a name, which the user has entered on the previous page.
    const hasUnsaved = isNewProgram || isChanged
    const question = { ...texts.leave, message: texts.leave.message(isNewProgram), tone: 'danger' } as const
    // Only a result of exactly `true` lets the user leave. Any other result of the dialog keeps
    // the page open.
    const mayLeave = !hasUnsaved || (await feedback.dialog(ConfirmationDialog, question)) === true
    if (mayLeave && !slot) {
      const event = isNewProgram ? 'AddProgram_AddFeedingTime_Cancel' : 'Add FeedingTime_Cancel'
      analytics.track(event, getFeedingTimeAnalyticsProperties(feeder))
    }
    return mayLeave
  })
  // Handles the start, speed and days; the duration bypasses it and isn't tracked. Callers must
  // spread the old value and replace only what has changed: the event name depends on whether
  // `time` is the same object, so an equal copy would be reported as a new start.
  const change = (next: FeedingTimeFormValues) => {
    const event = slot && getFeedingTimeChangeEventName(time, next)
    if (event) track(event)
    setTime(next)
  }
  const showSuccess = (done: string) => feedback.showMessage(done, { type: 'successful' })
  const save = async () => {
    setIsSaving(true)
    const timeSlot = buildTimeSlot(time, slot)
    // Holds the attempts before this one: empty on the first save, one entry on the second. The
    // current slot is recorded before the request starts, so it is remembered whatever the
    // outcome.
    const failedAttempts = tried.current
    tried.current = [...failedAttempts, timeSlot]
    if (isNewProgram) {
      track('AddProgram_AddFeedingTime_Confirm')
      // The snapshot of programs is passed only on a retry. On the first attempt there is nothing
      // that could have been created already.
      const program = await bloc.createProgram(
        target.newProgram,
        timeSlot,
        feeder,
        failedAttempts.length > 0 ? existingPrograms : undefined,
      )
      // This check has to come first: once the user has left, a message is all that is needed, and
      // navigating would disturb the page they are on now.
      if (program && hasLeft.current) return showSuccess(texts.programCreated(program.name))
      if (program) return isOnTop() ? router.replace(feedingProgramRoute, { camera: feeder, program }) : close()
    } else {
      track(slot ? 'EditFeedingtime_ Back' : 'Add FeedingTime_Confirm')
      const isSaved = await bloc.saveTimeSlot(target.program, timeSlot, failedAttempts)
      if (isSaved) return hasLeft.current ? showSuccess(texts.timeSaved) : close()
    }
    // Reached only if the bloc reports no success; the form then becomes usable for a retry. After
    // a success `isSaving` stays true, so the form remains inert until the page is gone.
    setIsSaving(false)
  }
  // Saving needs at least one selected day and, for an existing time, a change. A new time can be
  // saved with its defaults untouched.
  return (
    <PageFrame
      title={texts.feedingTime}
      bottom={
        <Button
          look="filled"
          isWorking={isSaving}
          disabled={time.days.length === 0 || (slot !== undefined && !isChanged)}
          onClick={() => void save()}
        >
          {slot ? texts.save : isNewProgram ? texts.createProgram : texts.add}
        </Button>
      }
    >
      <div className={styles.parts} inert={isSaving}>
        <Start
          feeder={feeder}
          time={time}
          onChange={change}
          onClockClosed={isPicked => slot && track(isPicked ? 'Starttime_OK' : 'Starttime_Cancel')}
        />
        <Duration
          seconds={time.seconds}
          onChange={change => setTime(current => ({ ...current, seconds: change(current.seconds) }))}
        />
        <Part title={texts.howFast}>
          <div className={styles.choices}>
            {FeedingSpeed.members.map(speed => (
              <Choice
                key={speed}
                isOn={time.speed === speed}
                label={feedingSpeedTexts[speed]}
                onChoose={() => change({ ...time, speed })}
              />
            ))}
          </div>
        </Part>
        <Days days={time.days} onChange={days => change({ ...time, days })} />
      </div>
    </PageFrame>
  )
}

/**
 * Closes the editor when the program or the feeding time has disappeared from the server's data.
 * Passing no program, as for a new one, turns the check off.
 */
function useCloseIfDeleted(
  program: FeederProgramModel | undefined,
  slot: FeederProgramTimeSlot | undefined,
  close: () => void,
): void {
  const feedback = useDependency(Feedback)
  const { request, programs } = useDependency(FeederProgramUseCase)
  const { data, status } = useStoredServerData(request, programs)
  const current = data?.find(({ id }) => id === program?.id)
  // Nothing counts as gone before data has arrived and its status is 'ready'. Otherwise a list
  // that is still loading would close the page.
  const isKnown = program !== undefined && data !== undefined && status === 'ready'
  const isProgramGone = isKnown && !current
  // The comparison with `false` matters: if the program itself is missing, `current?.` yields
  // undefined, so only `isProgramGone` is true and no message about the time appears.
  const isTimeGone = isKnown && slot !== undefined && current?.timeSlots.some(({ id }) => id === slot.id) === false
  // Depends on the two flags instead of the data, so fresh data with the same result doesn't by
  // itself close the page or show the message again.
  useEffect(() => {
    if (!isProgramGone && !isTimeGone) return
    close()
    // If the whole program was deleted, no message is needed: the program's page, which appears next, says so.
    if (isTimeGone) feedback.showMessage(`${texts.timeGone}. ${texts.goneHint}`, { type: 'error' })
  }, [isProgramGone, isTimeGone, close, feedback])
}

function Part({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  // Gives each part its own ID, so that several parts on one page can each refer to their own
  // legend.
  const id = useId()
  return (
    <fieldset className={styles.part} aria-labelledby={id}>
      <legend id={id} className={text.titleMedium}>
        {title}
      </legend>
      {children}
    </fieldset>
  )
}

interface ChoiceProps {
  readonly isOn: boolean
  readonly label: string
  readonly second?: string | undefined
  readonly icon?: IconComponent
  readonly onChoose: () => void
}

/**
 * Keeps no state of its own: `isOn` alone decides how it looks, and `aria-pressed` tells screen
 * readers the same.
 */
function Choice({ isOn, label, second, icon, onChoose }: ChoiceProps) {
  return (
    <button type="button" aria-pressed={isOn} className={styles.choice} onClick={onChoose}>
      {icon && <Icon of={icon} />}
      <span className={text.labelLarge}>{label}</span>
      {second && <span className={text.bodySmall}>{second}</span>}
    </button>
  )
}

interface StartProps {
  readonly feeder: AppCameraModel
  readonly time: FeedingTimeFormValues
  readonly onChange: (time: FeedingTimeFormValues) => void
  readonly onClockClosed: (isPicked: boolean) => void
}

function Start({ feeder, time, onChange, onClockClosed }: StartProps) {
  const feedback = useDependency(Feedback)
  const bloc = useDependency(FeederProgramBloc)
  const hasLocation = hasValidLocation(feeder)
  const pickTime = async () => {
    // `PlainTime.from` accepts an object with only hour and minute and sets the smaller units to
    // zero.
    const initialTime = Temporal.PlainTime.from(time.time)
    const picked = await feedback.dialog(TimePickerDialog, { helpText: texts.startTime, initialTime })
    // Reported before `onChange`, so the event for closing the dialog precedes the one for the
    // changed start.
    onClockClosed(picked !== undefined)
    // Picking a time also switches back from dawn or dusk, while dismissing the dialog keeps the
    // selection. Confirming the same time creates a new object, which is tracked for an existing
    // slot but doesn't count as a change to save.
    if (picked) onChange({ ...time, selection: 'selectTime', time: { hour: picked.hour, minute: picked.minute } })
  }
  // Dawn and dusk can't be selected without a location, so the form stays as it is and the user is
  // asked for one. The clock time is kept in `time` and is still there when they return to it.
  const chooseSun = (selection: TimeSlotSelection) =>
    hasLocation ? onChange({ ...time, selection }) : void bloc.askForLocation(feeder)
  // The second line has three cases: the estimated time, a text for a known location without an
  // estimate, and another for a missing location.
  const sun = (position: 'dawn' | 'dusk') => ({
    isOn: time.selection === position,
    label: texts[position],
    second: hasLocation ? (formatEstimatedFeedingTime(position, feeder) ?? texts.sunStays) : texts.sunUnknown,
    onChoose: () => chooseSun(position),
  })
  return (
    <Part title={texts.when}>
      <div className={styles.choices}>
        <Choice
          isOn={time.selection === 'selectTime'}
          icon={Clock}
          label={texts.byClock}
          second={formatShortTimeOfDay(time.time)}
          onChoose={() => void pickTime()}
        />
        <Choice icon={Sunrise} {...sun('dawn')} />
        <Choice icon={Sunset} {...sun('dusk')} />
      </div>
    </Part>
  )
}

interface DurationProps {
  readonly seconds: number
  /**
   * Receives a function instead of a number, so that each repeated step during a long press builds
   * on the latest value and not on that of an earlier render.
   */
  readonly onChange: (change: (seconds: number) => number) => void
}

const { min, max } = feedingDurationRangeSeconds

function Duration({ seconds, onChange }: DurationProps) {
  // The limit has to be applied here, since `aria-disabled` doesn't block presses. At the minimum,
  // `current - 1` is raised back to `min` and the value stays the same.
  const shorter = useHoldToRepeat(() => onChange(current => Math.max(min, current - 1)))
  const longer = useHoldToRepeat(() => onChange(current => Math.min(max, current + 1)))
  // Uses `aria-disabled` instead of `disabled`: a button that gets disabled during a long press wouldn't receive the
  // event that ends the press.
  const step = (label: string, isAtEnd: boolean) =>
    ({ type: 'button', className: styles.step, 'aria-label': label, 'aria-disabled': isAtEnd }) as const
  return (
    <Part title={texts.howLong}>
      <div className={styles.duration}>
        <button {...step(texts.shorter, seconds <= min)} {...shorter}>
          <Icon of={Minus} />
        </button>
        <output className={text.headlineMedium} aria-label={texts.secondsSpoken(seconds)}>
          {seconds} {texts.seconds}
        </output>
        <button {...step(texts.longer, seconds >= max)} {...longer}>
          <Icon of={Plus} />
        </button>
      </div>
    </Part>
  )
}

interface DaysProps {
  readonly days: readonly FeedingDay[]
  readonly onChange: (days: readonly FeedingDay[]) => void
}

/** Selects weekdays. The buttons are in two rows: seven side by side would be too narrow for gloves. */
function Days({ days, onChange }: DaysProps) {
  // Filters the full list instead of appending, so the order never depends on the order of taps.
  // Turning Sunday off and on again restores an equal list, and `isChanged` is false again.
  const toggle = (day: FeedingDay) =>
    onChange(FeedingDay.members.filter(each => (each === day ? !days.includes(day) : days.includes(each))))
  // The last button switches between all days and none. It passes `FeedingDay.members` itself,
  // which the analytics recognize by identity; completing the week day by day creates a new array
  // and doesn't count as selecting all.
  const areAllOn = days.length === FeedingDay.members.length
  // The status paragraph stays on the page even when it is empty, because screen readers announce
  // text reliably only in a live region that already exists.
  return (
    <Part title={texts.days}>
      <div className={styles.days}>
        {getWeekdaysInCalendarOrder().map(day => (
          <Choice
            key={day}
            isOn={days.includes(day)}
            label={abbreviateFeedingWeekday(day)}
            onChoose={() => toggle(day)}
          />
        ))}
        <Choice isOn={areAllOn} label={texts.everyDay} onChoose={() => onChange(areAllOn ? [] : FeedingDay.members)} />
      </div>
      <p className={`${styles.fault} ${text.bodyMedium}`} role="status">
        {days.length === 0 && texts.noDays}
      </p>
    </Part>
  )
}
