import { useServerDataUpdates } from '../../cloud/use_server_data'
import { commonTexts } from '../../kernel/common_texts'
import type { ServerData } from '../../kernel/server_data'
import text from '../../theme/text.module.css'
import { Button } from '../../widgets/touch/button'
import { galleryTexts } from './gallery_texts'
import styles from './load_more_error_message.module.css'

/**
 * Error message below the photos if loading more of them has failed. While the message is visible, they load again by
 * themselves.
 */
export function LoadMoreErrorMessage({
  nextPage,
}: {
  readonly nextPage: Pick<ServerData<unknown>, 'watch' | 'reload'>
}) {
  useServerDataUpdates(nextPage)
  return (
    <div className={styles.pagingFailed} role="alert">
      <p className={text.bodyMedium}>{galleryTexts.galleryLoadMoreError}</p>
      <Button look="outlined" onClick={() => void nextPage.reload()}>
        {commonTexts.actionTryAgain}
      </Button>
    </div>
  )
}
