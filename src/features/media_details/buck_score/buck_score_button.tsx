import { useEffect, useState } from 'react'
import * as z from 'zod/mini'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { commonTexts } from '../../../kernel/common_texts'
import { type DialogProps, Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import type { GalleryItemModel } from '../../../models/gallery/gallery_item_model'
import { definePreferenceForAllUsers, useStoredPreference } from '../../../storage/preference_store'
import text from '../../../theme/text.module.css'
import { CheckBox } from '../../../widgets/fields/check_box'
import { NoticeDialog } from '../../../widgets/frames/confirmation_dialog'
import { DialogTextButton, PlainDialog } from '../../../widgets/frames/dialog_frames'
import { BuckScoreBadge } from '../../../widgets/icons/assets/gallery'
import { BuckScoreLoading } from '../../../widgets/icons/assets/media_details'
import { Icon } from '../../../widgets/icons/icon'
import { Button } from '../../../widgets/touch/button'
import styles from './buck_score.module.css'
import { confidencePercent } from './buck_score_rules'
import { BuckScoreSheet } from './buck_score_sheet'
import { buckScoreTexts as texts } from './buck_score_texts'
import { BuckScoringBloc, type BuckScoringEvent } from './buck_scoring_bloc'

const isDisclaimerDismissed = definePreferenceForAllUsers('buck_scoring_disclaimer_dismissed', z.boolean(), false)

/** A button for photos of a buck. Requests a score of its antlers, or shows the score if there is one. */
export function BuckScoreButton({ item }: { readonly item: GalleryItemModel }) {
  const bloc = useDependency(BuckScoringBloc)
  const feedback = useDependency(Feedback)
  const [isDismissed, setDismissed] = useStoredPreference(isDisclaimerDismissed)
  const state = useObservableValue(bloc.states).get(item.imageGuid)
  useEffect(() => void bloc.syncWithItem(item), [bloc, item])
  useResultMessages(item)

  const begin = async () => {
    if (!isDismissed && (await feedback.dialog(DisclaimerDialog, undefined)) === true) setDismissed(true)
    void bloc.score(item)
  }
  const view = () => void feedback.sheet(BuckScoreSheet, { item, bloc }, { frame: 'own' })
  const offer = bloc.offerFor(item, state)
  const mark = getTestIdAttributes('mediaDetails_buck_score', { value: offer })
  switch (offer) {
    case 'getScore':
      return (
        <Button look="outlined" className={styles.button} onClick={() => void feedback.runIfConnected(begin)} {...mark}>
          {texts.getScore}
        </Button>
      )
    case 'analyzing':
      return (
        <span className={`${styles.analyzing} ${text.bodyMedium}`} role="status" {...mark}>
          <Icon of={BuckScoreLoading} size={20} className={styles.turning} />
          {texts.analyzing}
        </span>
      )
    case 'viewScore':
      return (
        <Button
          look="outlined"
          className={styles.button}
          icon={BuckScoreBadge}
          // Show progress until the finished score is loaded from the server.
          isWorking={!state?.response}
          onClick={view}
          {...mark}
        >
          {texts.viewScore}
          {bloc.canUpdate(item, state) && (
            <span className={`${styles.update} ${text.labelSmall}`}>{texts.updateAvailable}</span>
          )}
        </Button>
      )
    default:
      return null
  }
}

/**
 * Shows the buck's score, or why there is none, when the result arrives. Does nothing if the user has left the photo.
 */
function useResultMessages(item: GalleryItemModel): void {
  const bloc = useDependency(BuckScoringBloc)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  useEffect(() => {
    const showResult = async ({ about, response }: BuckScoringEvent) => {
      if (about === 'failed') feedback.showMessage(commonTexts.somethingWentWrongError, { type: 'error' })
      if (about === 'recalculated') feedback.showMessage(texts.recalculatedSuccess, { type: 'successful' })
      if (about === 'singleBuckNeeded') {
        await feedback.dialog(NoticeDialog, { title: texts.singleBuckErrorTitle, message: texts.singleBuckErrorBody })
      }
      if (about !== 'completed') return
      const { confidence = 0 } = response?.result ?? {}
      analytics.track('Gallery Score_buck', { Client: 'mobile', 'Confidence level': confidencePercent(confidence) })
      if (confidence < 0.5) {
        await feedback.dialog(NoticeDialog, { title: texts.lowConfidenceTitle, message: texts.lowConfidenceBody })
      }
      await feedback.sheet(BuckScoreSheet, { item, bloc }, { frame: 'own' })
    }
    const subscription = bloc.events.subscribe(event => void (event.imageGuid === item.imageGuid && showResult(event)))
    return () => subscription.unsubscribe()
  }, [bloc, feedback, analytics, item])
}

/** Explains how accurate the score is. Resolves to true if the dialog shouldn't be shown again. */
function DisclaimerDialog({ close }: DialogProps<void, boolean>) {
  const [isTicked, setIsTicked] = useState(false)
  return (
    <PlainDialog
      title={texts.disclaimerTitle}
      actions={<DialogTextButton label={texts.ok} onPressed={() => close(isTicked)} />}
      check={<CheckBox label={texts.dontShowAgain} isOn={isTicked} onChange={setIsTicked} />}
    >
      {texts.disclaimerBody}
    </PlainDialog>
  )
}
