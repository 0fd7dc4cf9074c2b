import { CreditCard } from 'lucide-react'
import { useCallback, useEffect, useRef } from 'react'
import { commonTexts } from '../../../kernel/common_texts'
import { Feedback } from '../../../kernel/feedback'
import { useDependency, useDisposable, usePageLeaveGuard } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { useObservableValue } from '../../../kernel/state'
import { exchangeMessagesWithIframeForm } from '../../../platform/iframe_form'
import text from '../../../theme/text.module.css'
import { ConfirmationDialog } from '../../../widgets/frames/confirmation_dialog'
import { ModeBanner } from '../../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../../widgets/frames/page_frame'
import {
  CenteredLoadingSpinner,
  createTryAgainAction,
  PlaceholderWidget,
  useIsOffline,
} from '../../../widgets/states/placeholders_and_shimmering_skeletons'
import { useRetryWhenOnline } from '../../../widgets/states/use_retry_when_online'
import type { AddCardPageArgs, AddCardResult } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import { AddCardBloc } from './add_card_bloc'
import styles from './add_card_page.module.css'

/** Adds or replaces a payment card. */
export default function AddCardPage({ argument, close }: PageProps<AddCardPageArgs, AddCardResult>) {
  const bloc = useDisposable(AddCardBloc.make(argument, close))
  const state = useObservableValue(bloc.state)
  const isOffline = useIsOffline()
  useRetryWhenOnline(state === 'missing' ? () => void bloc.open() : undefined)
  return (
    <PageFrame
      title={argument.cardId === undefined ? texts.addCardTitle : texts.replaceCardTitle}
      content="fills"
      banner={<ModeBanner />}
    >
      <div className={styles.place} data-lost-on-reload>
        {/* While the card is saved, the form stays open: it may still be sending something. */}
        {bloc.hasFormInPage && (state === 'form' || state === 'ready' || state === 'saving') && (
          <CardForm bloc={bloc} />
        )}
        {state !== 'ready' && (
          <div className={styles.cover}>
            {state === 'missing' ? (
              <PlaceholderWidget
                title={texts.cardFormMissing}
                image={CreditCard}
                action={createTryAgainAction(() => void bloc.open())}
              />
            ) : state === 'failed' ? (
              <PlaceholderWidget
                title={texts.cardFormFailed}
                message={texts.cardFormFailedHint}
                image={CreditCard}
                action={{ label: commonTexts.actionTryAgain, onTap: () => void bloc.open() }}
                isAlert
              />
            ) : (
              state !== 'saving' && <CenteredLoadingSpinner />
            )}
          </div>
        )}
      </div>
      {/* Offline, the form's button does nothing and shows no error. This message is below it, so that no field moves. */}
      {state === 'ready' && isOffline && (
        <p className={`${styles.offline} ${text.bodyMedium}`} role="status">
          {commonTexts.noInternetConnectionError}
        </p>
      )}
    </PageFrame>
  )
}

const formLoadLimitMs = 20_000

/**
 * Shows the server's card form in an iframe. The sandbox lets the form open other pages within the iframe, such as the
 * user's bank, but not replace the app. Asks before the page closes if the user may have typed something.
 */
function CardForm({ bloc }: { readonly bloc: AddCardBloc }) {
  const feedback = useDependency(Feedback)
  const frame = useRef<HTMLIFrameElement>(null)
  /** Whether the form has had the focus. The app can't see what is typed into a page of another origin. */
  const wasUsed = useRef(false)
  const checkFocus = useCallback(() => {
    wasUsed.current ||= document.activeElement === frame.current
  }, [])
  useEffect(() => {
    const onBlur = () => setTimeout(checkFocus)
    window.addEventListener('blur', onBlur)
    return () => window.removeEventListener('blur', onBlur)
  }, [checkFocus])
  usePageLeaveGuard(async () => {
    // In Safari, a tap on a button doesn't take the focus away from the form.
    checkFocus()
    if (!wasUsed.current || bloc.state.value === 'saving') return true
    return (await feedback.dialog(ConfirmationDialog, { ...texts.discardCard, tone: 'danger' })) === true
  })
  const isOffline = useIsOffline()
  useEffect(() => {
    if (!frame.current) return
    // An iframe has no event for a page that fails to load, so a time limit detects it.
    const timer = setTimeout(bloc.onFormTimeout, isOffline ? 0 : formLoadLimitMs)
    const disconnect = exchangeMessagesWithIframeForm({
      frame: frame.current,
      url: bloc.url,
      entries: bloc.entries,
      onEvent: bloc.onFormEvent,
    })
    return () => {
      clearTimeout(timer)
      disconnect()
    }
  }, [bloc, isOffline])
  return (
    <iframe
      ref={frame}
      className={styles.form}
      title={texts.cardFormTitle}
      src={bloc.url}
      sandbox="allow-scripts allow-forms allow-same-origin allow-popups"
      referrerPolicy="no-referrer"
    />
  )
}
