import { CircleCheck } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { PendingPurchase } from '../../../domain/plans/purchase_order'
import text from '../../../theme/text.module.css'
import { Icon } from '../../../widgets/icons/icon'
import { Button } from '../../../widgets/touch/button'
import { Spinner } from '../../../widgets/touch/spinner'
import { plansTexts as texts } from '../plans_texts'
import styles from './receipt.module.css'

interface PaymentProgressViewProps {
  readonly phase: 'paying' | 'waiting' | 'confirmed'
  readonly purchase: PendingPurchase | undefined
  readonly onLeave: () => void
}

const canLeaveAfterMs = 8000

/** Blocks the page during a payment. After some seconds, the user can leave. */
export function PaymentProgressView({ phase, purchase, onLeave }: PaymentProgressViewProps) {
  const [canLeave, setCanLeave] = useState(phase === 'waiting')
  useEffect(() => {
    const timer = setTimeout(() => setCanLeave(true), canLeaveAfterMs)
    return () => clearTimeout(timer)
  }, [])
  if (phase === 'confirmed') {
    return (
      <main className={styles.paying}>
        <Icon of={CircleCheck} size={48} className={styles.done} />
        <h1 key={phase} className={text.headlineSmall}>
          {texts.confirmed}
        </h1>
      </main>
    )
  }
  return (
    <main className={styles.paying}>
      <Spinner size={40} isImmediate />
      {/* The `key` creates a new heading for each phase: it gets the focus and is read by screen readers. */}
      <h1 key={phase} className={text.headlineSmall}>
        {phase === 'paying' ? texts.paying.title : texts.waiting.title}
      </h1>
      <div className={styles.about} role="status">
        {canLeave && (
          <>
            <p className={text.bodyLarge}>
              {phase === 'waiting' && purchase ? texts.waiting.message(purchase.name) : texts.paying.long}
            </p>
            <p className={text.bodyMedium}>{texts.paying.leave}</p>
          </>
        )}
      </div>
      {canLeave && (
        <Button look="outlined" onClick={onLeave}>
          {texts.actionLeave}
        </Button>
      )}
    </main>
  )
}
