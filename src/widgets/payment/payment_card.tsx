import { CircleAlert, CreditCard } from 'lucide-react'
import { type CardModel, cardName, expiryText } from '../../models/plans/card_model'
import text from '../../theme/text.module.css'
import { Icon } from '../icons/icon'
import { IconButton } from '../touch/button'
import styles from './payment_card.module.css'
import { paymentTexts as texts } from './payment_texts'

interface PaymentCardProps {
  readonly card: CardModel | undefined
  /** Text if there is no card. */
  readonly missing?: string
  /** Explains what happens when the card expires. For pages where the user can replace it. */
  readonly onExpiry?: (() => void) | undefined
  readonly testId?: string
}

/** Payment card with its brand, the last digits of its number and its expiry date. */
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
