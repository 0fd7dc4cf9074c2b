import { CalendarDays, CloudOff, Info } from 'lucide-react'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import { MonthlySatelliteOverlayFactory } from '../../../map_sdk/drawing/monthly_satellite_overlay_factory'
import type { MapController } from '../../../map_sdk/map_controller'
import text from '../../../theme/text.module.css'
import { NoticeDialog } from '../../../widgets/frames/confirmation_dialog'
import { Icon } from '../../../widgets/icons/icon'
import { IconButton } from '../../../widgets/touch/button'
import { MapStyleBloc } from '../map_style_bloc'
import { formatMonthAndYear, useChooseSatelliteImageMonth } from '../use_choose_satellite_month'
import styles from './map_weather.module.css'
import { mapWeatherTexts as texts } from './map_weather_texts'

/** Shows the month of the satellite images. A tap lets the user choose another month. */
export function MonthlySatelliteChipWidget({ map }: { readonly map: MapController }) {
  const bloc = useDependency(MapStyleBloc)
  const feedback = useDependency(Feedback)
  const { style, month } = useObservableValue(bloc.layers)
  const choose = useChooseSatelliteImageMonth(bloc)
  const overlay = map.getFeature(MonthlySatelliteOverlayFactory)
  if (style !== 'monthlySatellite' || !overlay) return null
  const explain = () =>
    feedback.dialog(NoticeDialog, {
      title: texts.monthlySatelliteDisclaimerTitle,
      message: texts.monthlySatelliteDisclaimerText,
    })
  return (
    <div className={`${styles.divided} ${text.labelLarge}`}>
      <MonthButton overlay={overlay} month={formatMonthAndYear(month)} onTap={() => void choose()} />
      <IconButton icon={Info} aria-label={texts.monthlySatelliteChipInfo} onClick={() => void explain()} />
    </div>
  )
}

interface MonthButtonProps {
  readonly overlay: MonthlySatelliteOverlayFactory
  readonly month: string
  readonly onTap: () => void
}

/**
 * The name of the month, or an error if its images didn't load. Without the error, nobody would notice: the map then
 * shows standard images, which look similar.
 */
function MonthButton({ overlay, month, onTap }: MonthButtonProps) {
  const hasFailed = useObservableValue(overlay.progress) === 'failed'
  const label = hasFailed ? texts.monthNotLoaded(month) : texts.satelliteMonth(month)
  return (
    <button
      type="button"
      className={styles.part}
      onClick={onTap}
      {...getTestIdAttributes('cameraMap_month_chip', { label: texts.chooseMonth(label) })}
    >
      <Icon of={hasFailed ? CloudOff : CalendarDays} size={20} />
      <span role="status">{hasFailed ? texts.monthNotLoaded(month) : month}</span>
    </button>
  )
}
