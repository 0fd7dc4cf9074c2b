import { CircleAlert, CreditCard } from 'lucide-react'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { type CardModel, expiryText, getPaymentCardName } from '../../models/plans/payment_card_model'
import text from '../../theme/text.module.css'
import { Icon } from '../icons/icon'
import { IconButton } from '../touch/button'
import styles from './payment_card_label.module.css'
import { paymentTexts as texts } from './payment_texts'

/** Test IDs of the card's parts. */
interface PaymentCardKeys {
  readonly card: string
  readonly icon: string
  readonly digits: string
  readonly expiry: string
  readonly type: string
}

interface PaymentCardLabelProps {
  readonly card: CardModel | undefined
  /** Text if there is no card. */
  readonly missing?: string
  /** Called when the user taps the expiry warning. Only set if the user can replace the card on this page. */
  readonly onExpiry?: (() => void) | undefined
  readonly keys?: PaymentCardKeys
}

/** Payment card with its brand, the last digits of its number and its expiry date. */
export function PaymentCardLabel({ card, missing = texts.noCard, onExpiry, keys }: PaymentCardLabelProps) {
  const mark = (part: keyof PaymentCardKeys, value: string) => keys && getTestIdAttributes(keys[part], { value })
  const expiry = card ? expiryWords(card, onExpiry !== undefined) : ''
  return (
    <span className={styles.card} data-testid={keys?.card}>
      <Icon of={CreditCard} data-testid={keys?.icon} />
      <span>
        <span className={text.bodyLarge} {...(card && mark('digits', `•••• ${card.maskedNumber.slice(-4)}`))}>
          {card ? <span {...mark('type', card.type)}>{getPaymentCardName(card)}</span> : missing}
        </span>
        {card && expiry && (
          <span
            className={`${styles.second} ${text.bodyMedium}`}
            data-problem={card.isNearlyExpired}
            {...mark('expiry', expiry)}
          >
            {card.isNearlyExpired && !onExpiry && <Icon of={CircleAlert} size={16} />}
            {expiry}
          </span>
        )}
      </span>
      {card?.isNearlyExpired && onExpiry && (
        <IconButton icon={CircleAlert} className={styles.alert} aria-label={texts.aboutExpiry} onClick={onExpiry} />
      )}
    </span>
  )
}

function expiryWords(card: CardModel, isExplained: boolean): string {
  const date = expiryText(card)
  if (!date) return ''
  return card.isNearlyExpired && !isExplained ? texts.validUntilReplaceIt(date) : texts.validUntil(date)
}
