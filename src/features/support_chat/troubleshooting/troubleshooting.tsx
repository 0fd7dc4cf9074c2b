/*
 * Renders the stages of guided troubleshooting as separate blocks: instructions, running checks,
 * an error that was found, the question whether it is fixed, and a rating. What they show comes in
 * through props and what the user taps goes out through callbacks, so moving from one stage to the
 * next is up to the parent. Only SupportRating keeps state of its own, the chosen face. The
 * indicator for a writing agent shares its parts and wording with the rest of the chat.
 */
import { Check, TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import text from '../../../theme/text.module.css'
import {
  CheckStatusDone,
  CheckStatusFail,
  CheckStatusPending,
  RatingFaceAnguished,
  RatingFaceExpressionless,
  RatingFaceLaugh,
  RatingFaceSmileHearts,
  RatingFaceUnamused,
} from '../../../widgets/icons/assets/support_chat'
import { Icon } from '../../../widgets/icons/icon'
import { Button } from '../../../widgets/touch/button'
import { Spinner } from '../../../widgets/touch/spinner'
import { Avatar, TypingDots } from '../chat_parts'
import { supportChatTexts } from '../support_chat_texts'
import { guidedTroubleshootingTexts as texts } from './guided_troubleshooting_texts'
import styles from './troubleshooting.module.css'

// Components that guide the user through troubleshooting. They are placed in messages of the assistant. A button
// without an action is disabled.

type Action = (() => void) | undefined

interface ActionButtonProps {
  readonly label: string
  readonly onTap: Action
  readonly look?: 'filled' | 'outlined'
  readonly icon?: typeof Check
}

/**
 * Derives `disabled` from the missing action, so the two can't contradict each other. Buttons are
 * outlined unless the caller asks for more weight, as ErrorFound does for its primary action.
 */
const ActionButton = ({ label, onTap, look = 'outlined', icon }: ActionButtonProps) => (
  <Button look={look} icon={icon} disabled={!onTap} onClick={onTap}>
    {label}
  </Button>
)

interface TroubleshootingStepsProps {
  readonly description: string
  readonly warning?: string
  /**
   * The title is also the React key, so it must be unique within the list. It shouldn't contain a
   * number, because the number is added on rendering.
   */
  readonly steps: readonly { readonly title: string; readonly description: string }[]
  readonly onDone?: Action
}

/**
 * Numbers the steps from their position: the first has index 0 and gets “1. ” before its title. An
 * undefined or empty warning leaves out the warning block.
 */
export function TroubleshootingSteps({ description, warning, steps, onDone }: TroubleshootingStepsProps) {
  return (
    <div className={styles.block}>
      <p>{description}</p>
      {warning && <WarningBlock text={warning} />}
      <ol className={styles.steps}>
        {steps.map((step, at) => (
          <li key={step.title}>
            <strong>{`${at + 1}. ${step.title}`}</strong>
            <span className={`${styles.quiet} ${text.bodySmall}`}>{step.description}</span>
          </li>
        ))}
      </ol>
      <ActionButton icon={Check} label={texts.done} onTap={onDone} />
    </div>
  )
}

/**
 * The prop is renamed to `words` because `text` is already the imported style module, which the
 * markup below needs.
 */
export function WarningBlock({ text: words }: { readonly text: string }) {
  return (
    <div className={`${styles.block} ${styles.warning} ${text.bodyMedium}`}>
      <h3>
        <span className={styles.sign}>
          <Icon of={TriangleAlert} />
        </span>
        {texts.warning}
      </h3>
      <p>{words}</p>
    </div>
  )
}

/**
 * A new value also needs a label in `texts.status` and its own span in CheckStatusIcon, or no icon
 * is marked as shown.
 */
export type CheckItemStatus = 'pending' | 'loading' | 'done' | 'failed'

/**
 * Keeps the spans of all four states in the page and marks the current one with data-shown="true",
 * the others with "false". The spinner itself is mounted only while loading. Screen readers get a
 * single image named after the status, such as “Failed”.
 */
function CheckStatusIcon({ status }: { readonly status: CheckItemStatus }) {
  return (
    <span className={styles.status} role="img" aria-label={texts.status[status]}>
      <span data-shown={status === 'pending'}>
        <Icon of={CheckStatusPending} />
      </span>
      <span data-shown={status === 'loading'}>{status === 'loading' && <Spinner size={24} isImmediate />}</span>
      <span data-shown={status === 'done'}>
        <Icon of={CheckStatusDone} />
      </span>
      <span data-shown={status === 'failed'}>
        <Icon of={CheckStatusFail} />
      </span>
    </span>
  )
}

interface CheckingProgressProps {
  /**
   * The label is the React key and must be unique. As long as it stays the same, a new status
   * updates the existing row.
   */
  readonly items: readonly { readonly label: string; readonly status: CheckItemStatus }[]
}

/**
 * The heading and the hint don't depend on the items: they stay even when every check is done,
 * until the parent renders something else.
 */
export function CheckingProgress({ items }: CheckingProgressProps) {
  return (
    <div className={styles.block}>
      <h3 className={text.titleMedium}>{texts.checking}</h3>
      <p className={`${styles.quiet} ${text.bodySmall}`}>{texts.checkingHint}</p>
      <ul className={styles.checks}>
        {items.map(({ label, status }) => (
          <li key={label}>
            <CheckStatusIcon status={status} />
            {label}
          </li>
        ))}
      </ul>
    </div>
  )
}

interface ErrorFoundProps {
  readonly heading: string
  readonly description: string
  /**
   * Both labels come from the caller, so the two actions can differ from error to error, while the
   * heading above them is fixed.
   */
  readonly primaryLabel: string
  readonly secondaryLabel: string
  readonly onPrimary?: Action
  readonly onSecondary?: Action
}

export function ErrorFound(props: ErrorFoundProps) {
  return (
    <div className={styles.block}>
      <h3 className={`${styles.failed} ${text.titleMedium}`}>{texts.errorFound}</h3>
      <strong>{props.heading}</strong>
      <p className={`${styles.quiet} ${text.bodySmall}`}>{props.description}</p>
      <ActionButton look="filled" label={props.primaryLabel} onTap={props.onPrimary} />
      <ActionButton label={props.secondaryLabel} onTap={props.onSecondary} />
    </div>
  )
}

interface ResolutionCheckProps {
  readonly onYes?: Action
  readonly onNo?: Action
}

/**
 * Doesn't remember the answer. Both buttons stay enabled for as long as the parent passes their
 * actions.
 */
export function ResolutionCheck({ onYes, onNo }: ResolutionCheckProps) {
  return (
    <div className={styles.block}>
      <p>{texts.isFixed}</p>
      <div className={styles.pair}>
        <ActionButton label={texts.fixed} onTap={onYes} />
        <ActionButton label={texts.notFixed} onTap={onNo} />
      </div>
    </div>
  )
}

/**
 * The order here is the order on screen, from best to worst. `as const` keeps the values as the
 * literals 5 to 1, so that they can index `texts.faces` with type checking.
 */
const faces = [
  { value: 5, icon: RatingFaceSmileHearts },
  { value: 4, icon: RatingFaceLaugh },
  { value: 3, icon: RatingFaceExpressionless },
  { value: 2, icon: RatingFaceUnamused },
  { value: 1, icon: RatingFaceAnguished },
] as const

interface SupportRatingProps {
  readonly onRated?: (value: number) => void
  readonly onContinue?: Action
  readonly onExit?: Action
}

export function SupportRating({ onRated, onContinue, onExit }: SupportRatingProps) {
  // Undefined until the first tap, so no face is marked as pressed at first. The choice is lost
  // when the component unmounts.
  const [chosen, setChosen] = useState<number>()
  // Reports each tap, not just the first: tapping 4 and then 2 calls onRated with 4 and then with
  // 2. A receiver that wants one rating has to let the last one count. Continuing and exiting
  // don't require a rating.
  const choose = (value: number) => {
    setChosen(value)
    onRated?.(value)
  }
  return (
    <div className={styles.block}>
      <p>{texts.rating}</p>
      <div className={styles.faces}>
        {faces.map(({ value, icon }) => (
          <button
            key={value}
            type="button"
            className={styles.face}
            aria-label={texts.faces[value]}
            aria-pressed={value === chosen}
            onClick={() => choose(value)}
          >
            <Icon of={icon} size={32} />
          </button>
        ))}
      </div>
      <ActionButton label={texts.continue} onTap={onContinue} />
      <ActionButton label={texts.exit} onTap={onExit} />
    </div>
  )
}

/** Shows that an agent is writing. Renders nothing if `agentName` is undefined. */
export function AgentTypingIndicator({ agentName }: { readonly agentName: string | undefined }) {
  // Only undefined means that nobody is writing. An empty name would still show the avatar and the
  // dots.
  if (agentName === undefined) return null
  return (
    <div className={styles.typing}>
      <Avatar of="person" />
      <span>
        <TypingDots label={supportChatTexts.agentTyping(agentName)} />
      </span>
    </div>
  )
}
