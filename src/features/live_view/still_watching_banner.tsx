/*
 * Renders the prompt that `continuePrompt` describes: nothing while it is hidden, else a question
 * with a button, or a bare notice that the stream ends soon. The component keeps no timer or
 * state. A press only calls `confirm()`, and the banner changes when the observed value does.
 */
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import text from '../../theme/text.module.css'
import { Button } from '../../widgets/touch/button'
import { liveViewTexts as texts } from './live_view_texts'
import { LiveViewBloc } from './session/live_view_bloc'
import styles from './still_watching_banner.module.css'

/** Asks every five minutes whether the user is still watching. A shrinking background shows the remaining time. */
export function StillWatchingBanner() {
  const { continuePrompt } = useDependency(LiveViewBloc)
  const { isShown, remaining, canContinue } = useObservableValue(continuePrompt.banner)
  // The hooks come before this return, because React needs the same hooks in every render.
  if (!isShown) return null
  return (
    <section className={styles.banner} role="alert">
      <span className={styles.left} style={{ '--left': remaining }} />
      <span className={text.titleMedium}>
        {canContinue ? texts.continueBanner.title : texts.liveViewStreamEndingSoon}
      </span>
      {canContinue && (
        <Button look="filled" onClick={() => continuePrompt.confirm()}>
          {texts.continueBanner.continueStream}
        </Button>
      )}
    </section>
  )
}
