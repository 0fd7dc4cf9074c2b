import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { panoramaTexts as texts } from './panorama_texts'

/** The placeholder for a part of a panorama that the server doesn't have yet, with a button to check again. */
export function usePanoramaPartPlaceholder(item: GalleryItemModel) {
  const gallery = useDependency(GalleryBloc)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const checkAgain = async () => {
    analytics.track('Gallery Media Detail_Failed_Refresh')
    const fresh = await feedback.whileLoading(gallery.reloadItem(item)).catch(() => 'unawaited' as const)
    if (fresh === 'unawaited') return
    if (!fresh) return feedback.showMessage(commonTexts.somethingWentWrongError, { type: 'error' })
    const hasMore = fresh.imageUrls.filter(Boolean).length > item.imageUrls.filter(Boolean).length
    if (!hasMore) feedback.showMessage(texts.notThereYet)
  }
  return { text: texts.isProcessing, label: texts.refresh, onTap: () => void feedback.runIfConnected(checkAgain) }
}
