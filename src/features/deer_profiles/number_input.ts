/** Whether the text is a number or the start of one: "2", "2,", "2,5" or just a comma. */
export const isAllowedNumberInput = (text: string): boolean => /^\d*[.,]?\d*$/.test(text)

export function parseNumberInput(text: string): number | undefined {
  const number = Number.parseFloat(text.trim().replace(',', '.'))
  return Number.isFinite(number) ? number : undefined
}

export const formatNumberAsInputText = (value: number | undefined): string => (value === undefined ? '' : String(value))
