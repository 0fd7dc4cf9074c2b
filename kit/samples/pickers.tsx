import { type ReactNode, useState } from 'react'
import { Feedback } from '../../src/kernel/feedback'
import { useDependency } from '../../src/kernel/page_context'
import { formatDelay } from '../../src/utils/setting_value_formats'
import { capitalize } from '../../src/utils/text'
import { showCustomDatePicker } from '../../src/widgets/pickers/custom_date_picker_dialog'
import { InternalTimePickerDialog, TimeOfDayDialogPicker } from '../../src/widgets/pickers/time_dialogs'
import { TimePickerDialog } from '../../src/widgets/pickers/time_picker_dialog'
import { MinutesAndSecondsPicker, TimeOfDayPickerWidget } from '../../src/widgets/pickers/time_pickers'
import { CustomWheelDatePicker, MonthAndDayPicker } from '../../src/widgets/pickers/wheel_date_pickers'
import { Button } from '../../src/widgets/touch/button'
import { KitScope } from '../kit_scope'
import { State } from '../state'

export const title = 'Pickers'

export default function Pickers() {
  return (
    <KitScope>
      <Wheels />
      <Dialogs />
    </KitScope>
  )
}

const date = (text: string) => Temporal.PlainDate.from(text)

/** Holds the value of a picker. */
function Sample<T>({ name, start, children }: SampleProps<T>) {
  const [value, setValue] = useState(start)
  return <State name={`${name}: ${value}`}>{children(value, setValue)}</State>
}

interface SampleProps<T> {
  readonly name: string
  readonly start: T
  readonly children: (value: T, setValue: (value: T) => void) => ReactNode
}

function Wheels() {
  const [from, to] = [date('2023-03-10'), date('2026-10-20')]
  return (
    <>
      <Sample name="time of day, twelve hours" start={Temporal.PlainTime.from('06:45')}>
        {(time, setTime) => <TimeOfDayPickerWidget time={time} onChange={setTime} use12HourFormat />}
      </Sample>
      <Sample name="time of day, 24 hours" start={Temporal.PlainTime.from('18:45')}>
        {(time, setTime) => <TimeOfDayPickerWidget time={time} onChange={setTime} use12HourFormat={false} />}
      </Sample>
      <Sample name="seconds, from 5 s to 30 min" start={65}>
        {(seconds, setSeconds) => (
          <MinutesAndSecondsPicker seconds={seconds} minSeconds={5} maxSeconds={1800} onChange={setSeconds} />
        )}
      </Sample>
      <Sample name="month and year, March 2023 to October 2026" start={date('2026-08-31')}>
        {(month, setMonth) => <CustomWheelDatePicker date={month} minDate={from} maxDate={to} onChange={setMonth} />}
      </Sample>
      <Sample name="a day of every year" start={date('2026-11-30')}>
        {(day, setDay) => <MonthAndDayPicker date={day} onChange={setDay} />}
      </Sample>
    </>
  )
}

function Dialogs() {
  const feedback = useDependency(Feedback)
  const [result, setResult] = useState('nothing yet')
  const showResultOf = (dialog: Promise<unknown>) => void dialog.then(value => setResult(`${value ?? 'cancelled'}`))
  return (
    <State name={`dialogs: ${result}`}>
      <Button
        look="outlined"
        onClick={() => showResultOf(feedback.dialog(TimeOfDayDialogPicker, { title: 'Start time' }))}
      >
        Time of day
      </Button>
      {[true, false].map(use12HourFormat => (
        <Button
          key={`${use12HourFormat}`}
          look="outlined"
          onClick={() =>
            showResultOf(
              feedback.dialog(TimePickerDialog, {
                helpText: 'Start of the time lapse',
                initialTime: Temporal.PlainTime.from('19:32'),
                use12HourFormat,
              }),
            )
          }
        >
          {use12HourFormat ? 'Clock' : 'Clock of 24 hours'}
        </Button>
      ))}
      {(['day', 'week', 'month', 'quarter'] as const).map(calendarType => (
        <Button
          key={calendarType}
          look="outlined"
          onClick={() =>
            showResultOf(
              showCustomDatePicker(feedback, {
                calendarType,
                bounds: { first: date('2019-03-10'), last: date('2026-12-30') },
                initialDate: calendarType === 'day' ? undefined : date('2026-11-09'),
                currentDate: date('2026-12-24'),
              }),
            )
          }
        >
          {capitalize(calendarType)}
        </Button>
      ))}
      <Button
        look="outlined"
        onClick={() =>
          showResultOf(
            feedback.dialog(InternalTimePickerDialog, {
              title: 'Trigger delay',
              description: 'How long the camera waits before it looks again.',
              minValue: 5,
              maxValue: 1800,
              value: 65,
              defaultValue: 30,
              valueText: formatDelay,
            }),
          )
        }
      >
        Length of time
      </Button>
    </State>
  )
}
