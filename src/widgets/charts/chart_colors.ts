/** Each can be told from the others and from the dark ground, also in the sun. */
export const chartColors = {
  main: '#48cae4',
  second: '#5083f7',
  third: '#eeeeee',
} as const
