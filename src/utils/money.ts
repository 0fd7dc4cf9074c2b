import { AppConfig } from '../kernel/app_config'

/** Cached number formats, since creating one takes fifty times as long as using it. */
const formats = new Map<string, Intl.NumberFormat>()

/** Formats an amount for the user's region: "$10", "$10.50", "9,99 €". */
export function formatMoney(
  amount: number,
  currency: string | undefined = AppConfig.currency,
  cents: 'asNeeded' | 'always' = 'asNeeded',
): string {
  const hidesCents = cents === 'asNeeded' && Math.round(amount * 100) % 100 === 0
  const key = `${AppConfig.numberLocale} ${currency} ${hidesCents}`
  const format = formats.get(key) ?? makeFormat(currency, hidesCents)
  formats.set(key, format)
  // Avoid "-$0".
  return format.format(Math.abs(amount) < 0.005 ? 0 : amount).replace('-', '−')
}

/** "$10.00": always with cents, for columns on a bill. */
export const formatMoneyWithCents = (amount: number): string => formatMoney(amount, undefined, 'always')

function makeFormat(currency: string, hidesCents: boolean): Intl.NumberFormat {
  // Not `trailingZeroDisplay`, which Chromium before 106 ignores.
  const digits = hidesCents ? { minimumFractionDigits: 0, maximumFractionDigits: 0 } : {}
  const options = { style: 'currency', currencyDisplay: 'narrowSymbol', ...digits } as const
  try {
    return new Intl.NumberFormat(AppConfig.numberLocale, { ...options, currency })
  } catch {
    // The server or phone may provide an invalid currency or locale: still show a price.
    return new Intl.NumberFormat('en-US', { ...options, currency: AppConfig.currency })
  }
}

/** Whether two amounts are equal when rounded to cents. */
export const isSameMoney = (one: number, other: number): boolean => Math.round(one * 100) === Math.round(other * 100)
