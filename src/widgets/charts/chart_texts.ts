import { defineTexts } from '../../kernel/texts'

export const chartTexts = defineTexts({
  noData: 'No data',
  time: 'Time',
  direction: 'Direction',
  amount: 'Amount',
  total: 'Total',
  high: 'High',
  average: 'Average',
  low: 'Low',
  rising: 'rising',
  steady: 'steady',
  falling: 'falling',
  unknown: 'unknown',
})
