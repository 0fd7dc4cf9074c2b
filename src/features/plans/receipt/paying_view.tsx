import { CircleCheck } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { OpenPurchase } from '../../../domain/plans/purchases'
import text from '../../../theme/text.module.css'
import { Icon } from '../../../widgets/icons/icon'
import { Button } from '../../../widgets/touch/button'
import { Ring } from '../../../widgets/touch/ring'
import { plansTexts as texts } from '../plans_texts'
import styles from './receipt.module.css'

interface PayingViewProps {
  readonly phase: 'paying' | 'asking' | 'confirmed'
  readonly purchase: OpenPurchase | undefined
  readonly onLeave: () => void
}

const longMs = 8000

/** Nothing can be tapped while a payment is under way, until it takes so long that waiting here makes no sense. */
export function PayingView({ phase, purchase, onLeave }: PayingViewProps) {
  const [isLong, setIsLong] = useState(phase === 'asking')
  useEffect(() => {
    const timer = setTimeout(() => setIsLong(true), longMs)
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
      <Ring size={40} isAtOnce />
      {/* A new one takes the focus, and so is heard. */}
      <h1 key={phase} className={text.headlineSmall}>
        {phase === 'paying' ? texts.paying.title : texts.asking.title}
      </h1>
      <div className={styles.about} role="status">
        {isLong && (
          <>
            <p className={text.bodyLarge}>
              {phase === 'asking' && purchase ? texts.asking.message(purchase.name) : texts.paying.long}
            </p>
            <p className={text.bodyMedium}>{texts.paying.leave}</p>
          </>
        )}
      </div>
      {isLong && (
        <Button look="outlined" onClick={onLeave}>
          {texts.actionLeave}
        </Button>
      )}
    </main>
  )
}
