import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { useInstance } from '../../kernel/page_context'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { panoramaTexts as texts } from './panorama_texts'

/** What stands where the cloud has no picture of a panorama's part yet. Who taps it has the cloud look again. */
export function useMissingPart(item: GalleryItemModel) {
  const gallery = useInstance(GalleryBloc)
  const feedback = useInstance(Feedback)
  const analytics = useInstance(AnalyticsUseCase)
  const lookAgain = async () => {
    analytics.track('Gallery Media Detail_Failed_Refresh')
    const fresh = await feedback.whileLoading(gallery.reloadItem(item)).catch(() => 'unawaited' as const)
    if (fresh === 'unawaited') return
    if (!fresh) return feedback.showMessage(commonTexts.somethingWentWrongError, { type: 'error' })
    const hasMore = fresh.imageUrls.filter(Boolean).length > item.imageUrls.filter(Boolean).length
    if (!hasMore) feedback.showMessage(texts.notThereYet)
  }
  return { text: texts.isProcessing, label: texts.refresh, onTap: () => void feedback.runIfConnected(lookAgain) }
}
