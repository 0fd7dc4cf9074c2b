import { Feedback } from '../../kernel/feedback'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import text from '../../theme/text.module.css'
import { periodTitle, trackerTypeForClock } from '../../utils/period_labels'
import type { CalendarType } from '../../utils/periods'
import type { PageController } from '../../widgets/drawn/page_controller'
import { CalendarDateSelectorWidget } from '../../widgets/pickers/calendar_date_selector_widget'
import { showCustomDatePicker } from '../../widgets/pickers/custom_date_picker_dialog'
import styles from './rws_details_page.module.css'
import { WeatherStationBloc } from './weather_station_bloc'
import { weatherStationTexts as texts } from './weather_station_texts'

const types = ['day', 'week', 'month', 'quarter'] as const satisfies readonly CalendarType[]

/** How long a period the charts show, and which one. Stays in sight. */
export function RwsDiagramDataHeader({ controller }: { readonly controller: PageController }) {
  const bloc = useInstance(WeatherStationBloc)
  const feedback = useInstance(Feedback)
  const pages = useValue(bloc.pages)
  const shownType = pages.type === 'day24h' ? 'day' : pages.type
  const chooseType = (type: CalendarType) => {
    bloc.changeType(type === 'day' ? trackerTypeForClock() : type)
    controller.jumpTo(0)
  }
  const chooseDate = async () => {
    const day = await showCustomDatePicker(feedback, {
      calendarType: shownType,
      bounds: pages.bounds,
      initialDate: pages.range(controller.page).start,
    })
    if (day) controller.jumpTo(bloc.selectDate(day))
  }
  return (
    <div className={styles.header}>
      <div className={styles.types} role="radiogroup" aria-label={texts.period}>
        {types.map(type => (
          // biome-ignore lint/a11y/useSemanticElements: parts of one pill, which a mark would only crowd
          <button
            key={type}
            type="button"
            role="radio"
            aria-checked={type === shownType}
            className={`${styles.type} ${text.labelLarge}`}
            onClick={() => chooseType(type)}
          >
            {texts.periods[type]}
          </button>
        ))}
      </div>
      <CalendarDateSelectorWidget
        controller={controller}
        labelForPage={page => periodTitle(pages.type, pages.range(page))}
        maxPage={pages.lastPage}
        pageStep={pages.type === 'quarter' ? 3 : 1}
        onDateTap={() => void chooseDate()}
      />
    </div>
  )
}
