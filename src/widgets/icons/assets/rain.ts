export {
  CalendarArrowLeft as RangePast,
  CalendarArrowRight as RangeFuture,
  CalendarCheck as YearToDate,
  ChartColumn as TenYearAverage,
  ChartColumnBig as ThirtyYearAverage,
  ClockArrowLeft as Last24Hours,
  ClockArrowRight as Next72Hours,
} from 'lucide-react'
