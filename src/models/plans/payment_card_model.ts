import * as z from 'zod/mini'
import { createSchemaWithFallback, roundedDownNumberSchema } from '../json_schemas'

/** A payment card. The app never gets the full number. */
export const CardModel = z.object({
  cardId: z.string(),
  /** Brand, such as "MasterCard". */
  type: z.string(),
  /** Card number with "X" for hidden digits. */
  maskedNumber: z.string(),
  expYear: roundedDownNumberSchema,
  expMonth: roundedDownNumberSchema,
  /** Whether the card expires before the next charge. */
  isNearlyExpired: createSchemaWithFallback(z.boolean(), false),
  isDefault: createSchemaWithFallback(z.boolean(), false),
})
export type CardModel = z.infer<typeof CardModel>

const brandNames: Readonly<Record<string, string>> = {
  MasterCard: 'Mastercard',
  AmericanExpress: 'American Express',
  DinersClub: 'Diners Club',
  MaestroCard: 'Maestro',
}

const lastFourDigits = ({ maskedNumber }: CardModel): string => maskedNumber.slice(-4)

export const getPaymentCardName = (card: CardModel): string =>
  `${brandNames[card.type] ?? card.type} •••• ${lastFourDigits(card)}`

/** Returns when the card expires, such as "03/27". */
export const expiryText = ({ expMonth, expYear }: CardModel): string =>
  `${String(expMonth).padStart(2, '0')}/${String(expYear).slice(2)}`
