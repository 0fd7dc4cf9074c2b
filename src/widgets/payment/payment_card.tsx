import { CircleAlert, CreditCard } from 'lucide-react'
import { type CardModel, cardName, expiryText } from '../../models/plans/card_model'
import text from '../../theme/text.module.css'
import { Icon } from '../icons/icon'
import { IconButton } from '../touch/button'
import styles from './payment_card.module.css'
import { paymentTexts as texts } from './payment_texts'

interface PaymentCardProps {
  readonly card: CardModel | undefined
  /** What stands there without a card. */
  readonly missing?: string
  /** Tells what it means that the card expires soon, where something can be done about it. */
  readonly onExpiry?: (() => void) | undefined
  readonly testId?: string
}

/** The card that pays: its brand, the end of its number, and when it expires. */
export function PaymentCard({ card, missing = texts.noCard, onExpiry, testId }: PaymentCardProps) {
  return (
    <span className={styles.card} data-testid={testId}>
      <Icon of={CreditCard} />
      <span>
        <span className={text.bodyLarge}>{card ? cardName(card) : missing}</span>
        {card && (
          <span className={`${styles.second} ${text.bodyMedium}`} data-problem={card.isNearlyExpired}>
            {card.isNearlyExpired && !onExpiry && <Icon of={CircleAlert} size={16} />}
            {expiryWords(card, onExpiry !== undefined)}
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
  return card.isNearlyExpired && !isExplained ? texts.expiresSoon(date) : texts.expires(date)
}
