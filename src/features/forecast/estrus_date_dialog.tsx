import { useState } from 'react'
import type { DialogProps } from '../../kernel/feedback'
import text from '../../theme/text.module.css'
import { monthName } from '../../utils/date_formats'
import { DialogTextButton, PlainDialog } from '../../widgets/frames/dialog_frames'
import { MonthAndDayPicker } from '../../widgets/pickers/wheel_date_pickers'
import type { TrackForecast } from './forecast_events'
import { forecastTexts as texts } from './forecast_texts'

interface Argument {
  readonly date: Temporal.PlainDate
  readonly track: TrackForecast
}

/** Shows when the rut is at its height, and lets the user change it. Gives the day that is to be saved. */
export function EstrusDateDialog({ argument: { date, track }, close }: DialogProps<Argument, Temporal.PlainDate>) {
  const [edited, setEdited] = useState<Temporal.PlainDate>()
  const leave = () => {
    track(edited ? 'Setting_Edit Peak Estrus_Close' : 'Setting_Close')
    close()
  }
  const edit = () => {
    track('Setting_Edit Peak Estrus')
    setEdited(date)
  }
  const save = () => {
    track('Setting_Edit Peak Estrus_Save')
    close(edited)
  }
  return (
    <PlainDialog
      title={texts.estrusTitle}
      actions={
        <>
          <DialogTextButton label={texts.close} onPressed={leave} />
          {edited ? (
            <DialogTextButton label={texts.save} onPressed={save} />
          ) : (
            <DialogTextButton label={texts.edit} onPressed={edit} />
          )}
        </>
      }
    >
      {texts.estrusMessage}
      {edited ? (
        <MonthAndDayPicker date={edited} onChange={setEdited} />
      ) : (
        <strong className={text.headlineSmall} style={{ display: 'block', marginTop: 16 }}>
          {monthName(date)} {date.day}
        </strong>
      )}
    </PlainDialog>
  )
}
