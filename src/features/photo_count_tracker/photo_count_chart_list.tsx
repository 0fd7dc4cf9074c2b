import { ChartColumn, Table2 } from 'lucide-react'
import { type ReactNode, useRef } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { FilterBloc } from '../../domain/gallery/filter_bloc'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { windDirectionValues } from '../../models/gallery/wind_direction'
import { addThousandsSeparators } from '../../utils/text'
import { isSingleDayPeriod } from '../../utils/tracker_and_calendar_periods'
import { TemperatureFormatter } from '../../utils/units'
import { BarChart } from '../../widgets/charts/bar_chart'
import { ChartCard } from '../../widgets/charts/chart_card'
import { formatPhotoCountAxisLabel, getPhotoCountAxisRange } from '../../widgets/charts/chart_scale'
import { DirectionFrequencyChart } from '../../widgets/charts/direction_frequency_chart'
import { IconButton } from '../../widgets/touch/button'
import { PhotoCountTable, photoCountColors } from './count_table'
import { photoCountChartAnalyticsEventNames } from './photo_count_chart_event_names'
import styles from './photo_count_chart_list.module.css'
import { photoCountTrackerTexts as texts } from './photo_count_tracker_texts'
import {
  type PhotoCountChartData,
  type PhotoCountChartKind,
  type PhotoCountsForCharts,
  photoCountChartKinds,
} from './photo_counts'
import { TrackerBloc } from './tracker_bloc'

const { columns } = texts

function columnOf(kind: PhotoCountChartKind, { type, unit }: PhotoCountsForCharts): string {
  if (kind === 'perDay') return isSingleDayPeriod(type) ? columns.perDay.hours : columns.perDay.days
  return kind === 'temperature' ? columns.temperature(new TemperatureFormatter(unit).unitLabel()) : columns[kind]
}

/**
 * Shows several charts of the same photos. Each chart counts them by another property, such as the hour or the
 * temperature.
 */
export function PhotoCountChartList({ counts }: { readonly counts: PhotoCountsForCharts }) {
  const isShort = counts.type !== 'month' && counts.type !== 'quarter'
  return photoCountChartKinds.map(kind => (
    <Section
      key={kind}
      kind={kind}
      counted={counts[kind]}
      column={columnOf(kind, counts)}
      note={kind === 'moonPhase' && isShort ? texts.moonNote : undefined}
    />
  ))
}

interface SectionProps {
  readonly kind: PhotoCountChartKind
  readonly counted: PhotoCountChartData
  readonly column: string
  readonly note: string | undefined
}

/** Maximum duration of a tap, which switches between chart and table. A longer press reads the chart's values. */
const tapMs = 250

/** A chart. A tap switches to a table with its numbers, and back. */
function Section({ kind, counted, column, note }: SectionProps) {
  const bloc = useDependency(TrackerBloc)
  const analytics = useDependency(AnalyticsUseCase)
  const filters = useDependency(FilterBloc)
  const isTable = useObservableValue(bloc.tables).has(kind)
  const pressedAt = useRef(0)
  const title = texts.sections[kind]
  const swap = () =>
    analytics.track(photoCountChartAnalyticsEventNames[kind], {
      View: bloc.toggleTable(kind) ? 'Table' : 'Graph',
      'Selected Time Period': bloc.calendar.pages.value.type,
      'Filter Applied': filters.isFilterApplied ? 'Yes' : 'No',
    })
  return (
    <ChartCard
      title={title}
      note={note}
      action={
        <IconButton
          icon={isTable ? ChartColumn : Table2}
          aria-label={isTable ? texts.showGraph(title) : texts.showTable(title)}
          onClick={swap}
          {...getTestIdAttributes(`tracker_swap_${kind}`)}
        />
      }
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a larger target for the button above */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: as above */}
      <div
        className={styles.card}
        onPointerDownCapture={({ timeStamp }) => {
          pressedAt.current = timeStamp
        }}
        onClick={({ timeStamp }) => timeStamp - pressedAt.current < tapMs && swap()}
      >
        {/* The hidden chart keeps its height below the table, so that nothing moves. */}
        <div className={styles.chart} data-hidden={isTable} inert={isTable}>
          <Chart kind={kind} title={title} column={column} counted={counted} />
        </div>
        {isTable && <PhotoCountTable title={title} column={column} rows={counted.rows} />}
      </div>
    </ChartCard>
  )
}

function Chart({ kind, title, column, counted }: Omit<SectionProps, 'note'> & { title: string }): ReactNode {
  const { points, counts } = counted
  if (kind === 'direction' || kind === 'windDirection') {
    const byDirection = Object.fromEntries(windDirectionValues.map((direction, at) => [direction, counts[at]]))
    return <DirectionFrequencyChart title={title} counts={byDirection} colors={photoCountColors} />
  }
  return (
    <BarChart
      title={title}
      name={texts.photos}
      points={points}
      pointsHeader={column}
      values={counts}
      range={getPhotoCountAxisRange(counts)}
      format={addThousandsSeparators}
      unit=""
      axisText={formatPhotoCountAxisLabel}
      colors={photoCountColors}
    />
  )
}
