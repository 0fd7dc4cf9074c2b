import { AppConfig } from '../kernel/app_config'

/** Making a format takes fifty times as long as using it. */
const formats = new Map<string, Intl.NumberFormat>()

/** "$10", "$10.50", "9,99 €": as people of the user's region write it. Without a currency it is that of the region. */
export function formatMoney(
  amount: number,
  currency: string | undefined = AppConfig.currency,
  cents: 'asNeeded' | 'always' = 'asNeeded',
): string {
  const key = `${AppConfig.numberLocale} ${currency} ${cents}`
  const format = formats.get(key) ?? makeFormat(currency, cents)
  formats.set(key, format)
  // A discount that has used itself up isn't "-$0".
  return format.format(Math.abs(amount) < 0.005 ? 0 : amount).replace('-', '−')
}

/** "$10.00": on a bill, where amounts stand below each other. */
export const formatBilledMoney = (amount: number): string => formatMoney(amount, undefined, 'always')

function makeFormat(currency: string, cents: 'asNeeded' | 'always'): Intl.NumberFormat {
  const trailingZeroDisplay = cents === 'always' ? 'auto' : 'stripIfInteger'
  const options = { style: 'currency', currencyDisplay: 'narrowSymbol', trailingZeroDisplay } as const
  try {
    return new Intl.NumberFormat(AppConfig.numberLocale, { ...options, currency })
  } catch {
    // Neither a currency nor a locale that the cloud or the phone made up is worth a page without prices.
    return new Intl.NumberFormat('en-US', { ...options, currency: AppConfig.currency })
  }
}

/** Whether two amounts are the same to the cent. */
export const isSameMoney = (one: number, other: number): boolean => Math.round(one * 100) === Math.round(other * 100)
