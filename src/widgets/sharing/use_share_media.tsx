import { AppLogger } from '../../diagnostics/app_logger'
import {
  type ConvertedVideoFinder,
  MediaFileDownloadUseCase,
  maxSharedMediaCount,
} from '../../domain/gallery/media_file_download_use_case'
import { countPhotosAndVideos, type PhotoAndVideoCount } from '../../domain/gallery/photo_and_video_count'
import { commonTexts } from '../../kernel/common_texts'
import { AppFailure } from '../../kernel/failure'
import { type DialogProps, Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { ShareSheet } from '../../platform/share_sheet'
import { DialogTextButton, PlainDialog } from '../frames/dialog_frames'
import { shareMediaTexts as texts } from './share_media_texts'

type Colors = Parameters<MediaFileDownloadUseCase['prepare']>[1]

/**
 * Returns a function that shares photos and videos through the phone's share sheet, or downloads them if there is none.
 * It shows the user the result, and resolves to false if sharing failed or was canceled before the share sheet opened.
 */
export function useShareMedia(): (
  items: readonly GalleryItemModel[],
  colors?: Colors,
  converted?: ConvertedVideoFinder,
) => Promise<boolean> {
  const useCase = useDependency(MediaFileDownloadUseCase)
  const sheet = useDependency(ShareSheet)
  const feedback = useDependency(Feedback)
  const showUnsupported = () => feedback.showMessage(texts.sharingUnsupported, { type: 'error', staticText: true })
  return async (items, colors = 'none', converted) => {
    if (!sheet.isSupported) {
      showUnsupported()
      return false
    }
    if (items.length > maxSharedMediaCount) {
      feedback.showMessage(texts.sharingLimit(maxSharedMediaCount), { staticText: true })
      return false
    }
    const chosen = countPhotosAndVideos(items)
    try {
      const files = await feedback.whileLoading(
        signal => useCase.prepare(items, colors, signal, converted),
        texts.preparing(chosen),
      )
      let outcome = await sheet.share(files)
      // The browser only allows the share sheet shortly after a tap. If loading took longer, the user has to tap
      // again.
      if (outcome === 'needsTap') {
        const share = () => sheet.share(files)
        const dialogOutcome = await feedback.dialog(ReadyDialog, { chosen, share })
        if (!dialogOutcome) return false
        outcome = dialogOutcome
      }
      if (outcome !== 'done' && !sheet.canDownload) {
        showUnsupported()
        return false
      }
      if (outcome !== 'done') {
        await sheet.save(files)
        feedback.showMessage(texts.saved(chosen), { type: 'successful', staticText: true })
      }
      return true
    } catch (error) {
      const failure = AppFailure.from(error)
      if (failure.kind === 'cancelled') return false
      AppLogger.e(`Sharing: Error during preparing: ${failure.kind}`, failure)
      feedback.showMessage(texts.sharingError, { type: 'error' })
      return false
    }
  }
}

interface Ready {
  readonly chosen: PhotoAndVideoCount
  readonly share: () => ReturnType<ShareSheet['share']>
}

function ReadyDialog({ argument: { chosen, share }, close }: DialogProps<Ready, ReturnType<Ready['share']>>) {
  return (
    <PlainDialog
      title={texts.readyTitle(chosen)}
      actions={
        <>
          <DialogTextButton label={commonTexts.actionCancel} onPressed={() => close()} />
          <DialogTextButton label={texts.actionShare} onPressed={() => close(share())} />
        </>
      }
    >
      {chosen.count === 1 ? texts.readyMessageOne : texts.readyMessage}
    </PlainDialog>
  )
}
