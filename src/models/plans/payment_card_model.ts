import * as z from 'zod/mini'
import { createOptionalSchema, createSchemaWithFallback, roundedDownNumberSchema } from '../json_schemas'

/**
 * A payment card. The app never gets the full number. Only the ID is required, so that the user can pay with a card
 * whose details are incomplete.
 */
export const CardModel = z.object({
  cardId: z.string(),
  /** Brand, such as "MasterCard". */
  type: createSchemaWithFallback(z.string(), ''),
  /** Card number with "X" for hidden digits. */
  maskedNumber: createSchemaWithFallback(z.string(), ''),
  expYear: createOptionalSchema(roundedDownNumberSchema),
  expMonth: createOptionalSchema(roundedDownNumberSchema),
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
  `${brandNames[card.type] ?? card.type} •••• ${lastFourDigits(card)}`.trim()

/** Returns when the card expires, such as "03/27". Undefined if the server doesn't say. */
export const expiryText = ({ expMonth, expYear }: CardModel): string | undefined =>
  expMonth && expYear ? `${String(expMonth).padStart(2, '0')}/${String(expYear).slice(-2)}` : undefined
