/*
 * Shows a range as a settings row and lets the user type a new one in a dialog. Two units meet
 * here: the filter and its bounds use the stored unit, while the dialog's fields, its checks and
 * its result use the displayed one. The row opens the dialog with stored values, which the dialog
 * converts for display. The typed result is reported to analytics as it is and converted back only
 * just before `onChange`. Cancelling leaves the filter untouched.
 */
import { Diff } from 'lucide-react'
import { useState } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { commonTexts } from '../../kernel/common_texts'
import { type DialogProps, Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import text from '../../theme/text.module.css'
import type { MeasurementFormatter } from '../../utils/units'
import { TextField } from '../../widgets/fields/text_field'
import {
  type FilterSource,
  getRangeFilterAnalyticsProperties,
  trackFilterRowInteraction,
} from '../../widgets/filters/filter_analytics'
import { DialogTextButton, PlainDialog } from '../../widgets/frames/dialog_frames'
import { Icon, type IconComponent } from '../../widgets/icons/icon'
import { SettingRow } from '../../widgets/setting_rows/setting_row'
import { IconButton } from '../../widgets/touch/button'
import { galleryFilterTexts as texts } from './gallery_filter_texts'
import styles from './range_filter.module.css'
import {
  convertRangeToStoredUnit,
  getRangeInputError,
  type MetricRange,
  parseTypedNumber,
  toggleMinusSign,
} from './range_input_rules'

interface RangeFilterWidgetProps {
  readonly row: 'temperature' | 'wind' | 'pressure'
  readonly source: FilterSource
  readonly name: string
  readonly icon: IconComponent
  readonly formatter: MeasurementFormatter
  /**
   * The selected range. It's always in the unit in which the app stores the values, even if the user sees another unit.
   */
  readonly range: MetricRange
  /**
   * The widest possible range, in the stored unit like `range`. A range equal to it means no
   * restriction.
   */
  readonly bounds: MetricRange
  readonly onChange: (range: MetricRange) => void
}

/**
 * Row of a filter that limits a value to a range, such as temperatures from 40 to 60 °F. A tap opens a dialog to
 * enter the range.
 */
export function RangeFilterWidget(props: RangeFilterWidgetProps) {
  const { row, source, name, icon, formatter, range, bounds, onChange } = props
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  // Both ends must equal the bounds exactly. With bounds of 0 and 100, a range from 0 to 99 is
  // shown as numbers, not as the text for all.
  const isAll = range.from === bounds.from && range.to === bounds.to
  // Expects numbers in the displayed unit, because it sends that unit's label along with them. A
  // stored range has to be converted first, as the cancel branch does.
  const propertiesOf = (from: number, to: number) =>
    getRangeFilterAnalyticsProperties(row, from, to, formatter.unitLabel())
  const open = async () => {
    trackFilterRowInteraction(analytics, source, row, '')
    const options = {
      title: name,
      formatter,
      range,
      bounds,
      onDefault: () => trackFilterRowInteraction(analytics, source, row, 'Default'),
    }
    // A tap outside is ignored, so it can't discard half-typed numbers. The promise gives no range
    // if the user cancels.
    const entered = await feedback.dialog(RangeFilterDialogWidget, options, { closesOnOutsideTap: false })
    if (!entered) {
      const { chosen } = propertiesOf(formatter.toDisplayUnit(range.from), formatter.toDisplayUnit(range.to))
      trackFilterRowInteraction(analytics, source, row, 'Cancel', { chosen })
      return
    }
    trackFilterRowInteraction(analytics, source, row, 'Save', propertiesOf(entered.from, entered.to))
    // The conversion comes after the event above, which needs the numbers as the user typed them.
    onChange(convertRangeToStoredUnit(entered, bounds, formatter))
  }
  return (
    <SettingRow
      name={name}
      value={isAll ? texts.all : formatter.formatRange(range.from, range.to, false)}
      lead={<Icon of={icon} />}
      testId={`filter_${row}`}
      onOpen={() => void open()}
    />
  )
}

interface RangeDialogOptions {
  readonly title: string
  readonly formatter: MeasurementFormatter
  readonly range: MetricRange
  readonly bounds: MetricRange
  readonly onDefault: () => void
}

/** Asks for the start and the end of a range. The result is in the unit that the user sees. */
function RangeFilterDialogWidget({ argument, close }: DialogProps<RangeDialogOptions, MetricRange>) {
  const { title, formatter, range, bounds, onDefault } = argument
  const format = (stored: number) => formatter.formatNumber(formatter.toDisplayUnit(stored))
  // The fields keep text, not numbers, so that unfinished input such as a lone minus sign or an
  // empty field can stay while the user types.
  const [from, setFrom] = useState(format(range.from))
  const [to, setTo] = useState(format(range.to))
  const entered = { from: parseTypedNumber(from), to: parseTypedNumber(to) }
  // The typed numbers are in the displayed unit, so the bounds are converted before the two are
  // compared.
  const shownBounds = { from: formatter.toDisplayUnit(bounds.from), to: formatter.toDisplayUnit(bounds.to) }
  const error = getRangeInputError(entered, shownBounds)
  const errorTexts = {
    noNumber: texts.filterHintInvalidValue,
    order: texts.filterHintInvalidRange,
    outside: texts.filterRangeHintError(format(bounds.from), format(bounds.to)),
  }
  // Compares text, not numbers. If the lower bound is formatted as 40, typing 40.0 doesn't count
  // as the default, and the reset button stays enabled.
  const isDefault = from === format(bounds.from) && to === format(bounds.to)
  // Only fills in the fields. The filter changes when the user saves, and cancelling afterwards
  // still keeps the old range.
  const reset = () => {
    onDefault()
    setFrom(format(bounds.from))
    setTo(format(bounds.to))
  }
  // The check is needed although the save button is disabled on an error, because the Enter key
  // calls this function directly.
  const save = () => error === undefined && close(entered)
  // A plain function that returns an element, not a component. A component defined here would be a
  // new type on each render, so React would remount the field and lose the focus with every key.
  // The sign button appears only if the stored lower bound is negative: a bound of -10 shows it, 0
  // doesn't.
  const fieldOf = (label: string, value: string, onValue: (value: string) => void) => (
    <TextField
      label={label}
      value={value}
      onValue={onValue}
      inputMode="decimal"
      hasHelp={false}
      autoComplete="off"
      enterKeyHint="done"
      onFocus={event => event.target.select()}
      onKeyDown={event => event.key === 'Enter' && save()}
      end={bounds.from < 0 && <SignButton value={value} onValue={onValue} />}
    />
  )
  return (
    <PlainDialog
      title={title}
      place="top"
      actions={
        <>
          <DialogTextButton label={texts.filterSetToDefault} isDisabled={isDefault} onPressed={reset} />
          <DialogTextButton label={commonTexts.actionCancel} onPressed={() => close()} />
          <DialogTextButton label={texts.actionSave} isDisabled={error !== undefined} onPressed={save} />
        </>
      }
    >
      <div className={styles.fields}>
        <div className={styles.ends}>
          {fieldOf(texts.filterMin, from, setFrom)}
          {fieldOf(texts.filterMax, to, setTo)}
        </div>
        <span className={text.bodyLarge}>{formatter.unitLabel()}</span>
      </div>
      <p className={`${styles.fault} ${text.bodyMedium}`} aria-live="polite">
        {error && errorTexts[error]}
      </p>
    </PlainDialog>
  )
}

interface SignButtonProps {
  /**
   * The field's text as typed. The sign is toggled on this text, not on a parsed number.
   */
  readonly value: string
  readonly onValue: (value: string) => void
}

/** Changes the sign of the number. Many phones' number keyboards have no minus key. */
function SignButton({ value, onValue }: SignButtonProps) {
  return (
    <IconButton
      icon={Diff}
      aria-label={texts.changeSign}
      // Keeps the focus in the field, so that the keyboard stays open.
      onPointerDown={event => event.preventDefault()}
      onClick={() => onValue(toggleMinusSign(value))}
    />
  )
}
