export const median = (values: readonly number[]): number =>
  [...values].sort((one, other) => one - other)[Math.floor(values.length / 2)] ?? 0

const number = (value: number, digits = 0) =>
  value.toLocaleString('en-US', { minimumFractionDigits: digits, maximumFractionDigits: digits })

export const ms = (value: number) => `${number(value, value < 10 ? 1 : 0)} ms `
export const kib = (bytes: number) => `${number(bytes / 1024)} KiB`
export const mib = (bytes: number) => `${number(bytes / 1024 ** 2)} MiB`
export const percent = (part: number) => `${number(part * 100)} %  `

/** Prints a result as a row, with its numbers in columns. */
export function print(what: string, ...figures: readonly string[]): void {
  console.log(`  ${what.padEnd(44)}${figures.map(figure => figure.padStart(14)).join('')}`.trimEnd())
}

export function printHeading(part: string, ...columns: readonly string[]): void {
  console.log(`\n${part.padEnd(46)}${columns.map(column => column.padStart(13)).join(' ')}`.trimEnd())
}

/** Describes tasks that blocked the main thread for over 50 ms each. */
export const tasks = (durationsMs: readonly number[]) =>
  durationsMs.length === 0 ? 'never' : `${durationsMs.length} times, up to ${ms(Math.max(...durationsMs))}`
