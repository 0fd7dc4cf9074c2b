import { Dialog } from '@base-ui/react/dialog'
import { CalendarHeart } from 'lucide-react'
import { useState } from 'react'
import { commonTexts } from '../../kernel/common_texts'
import type { DialogProps } from '../../kernel/feedback'
import text from '../../theme/text.module.css'
import { getMonthName } from '../../utils/date_formats'
import { DialogTextButton, FrostedGlassDialog } from '../../widgets/frames/dialog_frames'
import { Icon } from '../../widgets/icons/icon'
import { MonthAndDayPicker } from '../../widgets/pickers/wheel_date_pickers'
import type { ForecastAnalyticsTracker } from './forecast_analytics'
import { forecastTexts as texts } from './forecast_texts'

interface Argument {
  /** The date on which the rut peaks. Undefined if it isn't set. */
  readonly date: Temporal.PlainDate | undefined
  readonly today: Temporal.PlainDate
  readonly track: ForecastAnalyticsTracker
}

/**
 * Scrolls to the date picker when it opens. With large text or in landscape, the picker would otherwise be below the
 * visible part of the dialog.
 */
const scrollIntoView = (picker: HTMLElement | null) => picker?.scrollIntoView({ block: 'nearest' })

/**
 * Shows the date on which the rut (the deer's mating season) peaks, and lets the user change it. The result is the date
 * to save.
 */
export function EstrusDateDialog({
  argument: { date, today, track },
  close,
}: DialogProps<Argument, Temporal.PlainDate>) {
  const [edited, setEdited] = useState<Temporal.PlainDate>()
  const leave = () => {
    track(edited ? 'Setting_Edit Peak Estrus_Close' : 'Setting_Close')
    close()
  }
  const edit = () => {
    track('Setting_Edit Peak Estrus')
    setEdited(date ?? today)
  }
  const save = () => {
    track('Setting_Edit Peak Estrus_Save')
    close(edited)
  }
  return (
    <FrostedGlassDialog
      title={texts.estrusTitle}
      picture={<Icon of={CalendarHeart} size={48} />}
      actions={
        <>
          <DialogTextButton label={commonTexts.actionClose} onPressed={leave} />
          {edited ? (
            <DialogTextButton label={texts.save} onPressed={save} />
          ) : (
            <DialogTextButton label={texts.edit} onPressed={edit} />
          )}
        </>
      }
    >
      <Dialog.Description render={<span />}>{texts.estrusMessage}</Dialog.Description>
      {edited ? (
        <div ref={scrollIntoView} style={{ alignSelf: 'stretch' }}>
          <MonthAndDayPicker date={edited} onChange={setEdited} />
        </div>
      ) : (
        <strong className={text.headlineSmall}>{date ? `${getMonthName(date)} ${date.day}` : texts.noDate}</strong>
      )}
    </FrostedGlassDialog>
  )
}
