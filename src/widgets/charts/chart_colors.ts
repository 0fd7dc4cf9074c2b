/** Colors that can be distinguished from each other and from the dark background, even in sunlight. */
export const chartColors = {
  main: '#48cae4',
  second: '#5083f7',
  third: '#eeeeee',
} as const
