import { CircleCheck } from 'lucide-react'
import { commonTexts } from '../../../kernel/common_texts'
import text from '../../../theme/text.module.css'
import { Icon } from '../../../widgets/icons/icon'
import { Button } from '../../../widgets/touch/button'
import styles from './receipt.module.css'

interface PlanChangeSuccessViewProps {
  readonly title: string
  /** Text that names the plan and the device. */
  readonly what: string
  /** Sentences, one per paragraph. */
  readonly about: readonly string[]
  /** Label of the button if another step follows. */
  readonly action?: string | undefined
  readonly onDone: () => void
  readonly testId: string
}

/** Confirms a completed change of a plan. */
export function PlanChangeSuccessView({
  title,
  what,
  about,
  action = commonTexts.actionDone,
  onDone,
  testId,
}: PlanChangeSuccessViewProps) {
  return (
    <main className={styles.result}>
      <div className={styles.outcome}>
        <Icon of={CircleCheck} size={48} className={styles.done} />
        <h1 className={text.headlineSmall}>{title}</h1>
        <p className={text.bodyLarge}>{what}</p>
        {about.map(sentence => (
          <p key={sentence} className={text.bodyMedium}>
            {sentence}
          </p>
        ))}
      </div>
      <Button look="filled" onClick={onDone} data-testid={testId}>
        {action}
      </Button>
    </main>
  )
}
