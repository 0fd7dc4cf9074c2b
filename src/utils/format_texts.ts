/*
 * Holds the English words and units from which dates, times and measurements are put together.
 */
import { defineTexts } from '../kernel/texts'

export const dateAndMeasurementTexts = defineTexts({
  today: 'Today',
  yesterday: 'Yesterday',
  last7Days: 'Last 7 days',
  am: 'am',
  pm: 'pm',
  minutes: (count: number) => `${count} min`,
  seconds: (count: number) => `${count} s`,
  fahrenheit: '°F',
  celsius: '°C',
  milesInHour: 'mph',
  metersInSecond: 'm/s',
  inchHg: 'inHg',
  mbar: 'mbar',
  yard: 'yd',
  meter: 'm',
  mi: 'mi',
  km: 'km',
  mm: 'mm',
  inch: 'in',
  inchSymbol: '″',
  pounds: 'lb',
})

/**
 * January has index 0, so `getMonthName` subtracts 1 from the calendar month. Short names are the
 * first three letters, which must therefore work as an abbreviation.
 */
export const monthNames = [
  'January',
  'February',
  'March',
  'April',
  'May',
  'June',
  'July',
  'August',
  'September',
  'October',
  'November',
  'December',
] as const

/** Names of the weekdays. Monday is the first day, as in `Temporal`. */
export const weekdayNames = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday', 'Sunday'] as const
