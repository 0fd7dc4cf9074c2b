import { AppLogger } from '../../diagnostics/app_logger'
import { type FindConverted, mostShared, ShareFilesUseCase } from '../../domain/gallery/share_files_use_case'
import { commonTexts } from '../../kernel/common_texts'
import { AppFailure } from '../../kernel/failure'
import { type DialogProps, Feedback } from '../../kernel/feedback'
import { useInstance } from '../../kernel/page_context'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { ShareSheet } from '../../platform/share_sheet'
import { DialogTextButton, PlainDialog } from '../frames/dialog_frames'
import { shareTexts as texts } from './share_texts'

type Colors = Parameters<ShareFilesUseCase['prepare']>[1]

/**
 * Gives photos and videos to other apps through the phone's sheet, or to its downloads where there is none. Tells the user
 * how it went. The result is whether they could choose an app, or have the files.
 */
export function useShareMedia(): (
  items: readonly GalleryItemModel[],
  colors?: Colors,
  converted?: FindConverted,
) => Promise<boolean> {
  const useCase = useInstance(ShareFilesUseCase)
  const sheet = useInstance(ShareSheet)
  const feedback = useInstance(Feedback)
  return async (items, colors = 'none', converted) => {
    if (items.length > mostShared) {
      feedback.showMessage(texts.sharingLimit(mostShared), { staticText: true })
      return false
    }
    const preparing = new AbortController()
    try {
      const files = await feedback.whileLoading(
        useCase.prepare(items, colors, preparing.signal, converted),
        texts.preparing(items.length),
      )
      let outcome = await sheet.share(files)
      // Photos take their time on a weak signal, and the sheet opens only for a fresh tap.
      if (outcome === 'needsTap') {
        const share = () => sheet.share(files)
        const answer = await feedback.dialog(ReadyDialog, { count: items.length, share })
        if (!answer) return false
        outcome = answer
      }
      if (outcome !== 'done') {
        await sheet.save(files)
        feedback.showMessage(texts.saved(items.length), { type: 'successful', staticText: true })
      }
      return true
    } catch (error) {
      preparing.abort()
      const failure = AppFailure.from(error)
      if (failure.kind === 'cancelled') return false
      AppLogger.e(`Sharing: Error during preparing: ${failure.kind}`, failure)
      feedback.showMessage(texts.sharingError, { type: 'error' })
      return false
    }
  }
}

interface Ready {
  readonly count: number
  readonly share: () => ReturnType<ShareSheet['share']>
}

function ReadyDialog({ argument: { count, share }, close }: DialogProps<Ready, Awaited<ReturnType<Ready['share']>>>) {
  return (
    <PlainDialog
      title={texts.readyTitle(count)}
      actions={
        <>
          <DialogTextButton label={commonTexts.actionCancel} onPressed={() => close()} />
          <DialogTextButton label={texts.actionShare} onPressed={() => void share().then(close)} />
        </>
      }
    >
      {count === 1 ? texts.readyMessageOne : texts.readyMessage}
    </PlainDialog>
  )
}
