import { commonTexts } from '../../kernel/common_texts'
import text from '../../theme/text.module.css'
import { useErrorRoleWithAutomaticRetry } from '../../widgets/states/use_retry_when_online'
import { Button } from '../../widgets/touch/button'
import { galleryTexts } from './gallery_texts'
import styles from './load_more_error_message.module.css'

/** Error message below the photos if loading more of them has failed. */
export function LoadMoreErrorMessage({ onRetry }: { readonly onRetry: () => void }) {
  const role = useErrorRoleWithAutomaticRetry(galleryTexts.galleryLoadMoreError, onRetry)
  return (
    <div className={styles.pagingFailed} role={role}>
      <p className={text.bodyMedium}>{galleryTexts.galleryLoadMoreError}</p>
      <Button look="outlined" onClick={onRetry}>
        {commonTexts.actionTryAgain}
      </Button>
    </div>
  )
}
