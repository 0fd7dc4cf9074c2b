import { CircleExclamationPoint, FileVideo } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { commonTexts } from '../../kernel/common_texts'
import { marked } from '../../kernel/labels'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import { VideoSource } from '../../media/video_source'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { videoUrl } from '../../models/gallery/media_url'
import text from '../../theme/text.module.css'
import { Icon } from '../../widgets/icons/icon'
import { useShareMedia } from '../../widgets/sharing/use_share_media'
import { LoadingView } from '../../widgets/states/state_views'
import { Button } from '../../widgets/touch/button'
import { ConvertVideoBloc } from './convert_video_bloc'
import { mediaDetailsTexts } from './media_details_texts'
import { videoConversionTexts as texts } from './video_conversion_texts'
import styles from './video_player.module.css'

interface FailedVideoProps {
  readonly item: GalleryItemModel
  readonly onTryAgain: () => void
}

/**
 * Stands where a video doesn't play. One that is there, but that the browser can't play as it is, is converted; where that
 * doesn't help either, the file itself is all that can be offered.
 */
export function FailedVideo({ item, onTryAgain }: FailedVideoProps) {
  const source = useInstance(VideoSource)
  const bloc = useInstance(ConvertVideoBloc)
  const conversion = useValue(bloc.conversions).get(item.imageGuid)
  const [isThere, setIsThere] = useState<boolean>()
  const url = videoUrl(item) ?? ''
  useEffect(() => {
    let isOpen = true
    void source.isThere(url).then(answer => isOpen && setIsThere(answer))
    return () => {
      isOpen = false
    }
  }, [source, url])

  const status = conversion?.status
  useEffect(() => {
    if (isThere && !status) void bloc.convert(item)
  }, [isThere, status, bloc, item])
  // One that was converted before this view came doesn't play either.
  const wasWorking = useRef(false)
  useEffect(() => {
    if (status === 'converted' && wasWorking.current) onTryAgain()
    wasWorking.current = status === 'loading' || status === 'converting'
  }, [status, onTryAgain])

  const isAboutToConvert = !status && isThere !== false
  if (isAboutToConvert || status === 'loading' || status === 'converting') {
    const percent = conversion?.status === 'converting' ? Math.round(conversion.done * 100) : undefined
    return (
      <div className={styles.failed} role="status" {...marked('mediaDetails_video_converting')}>
        <div className={styles.ring}>
          <LoadingView />
        </div>
        <span className={text.bodyMedium}>{percent === undefined ? texts.preparing : texts.converting(percent)}</span>
      </div>
    )
  }
  const isHopeless = conversion?.status === 'failed' && conversion.cause === 'video'
  if (isHopeless || status === 'converted') return <Unplayable {...{ item, onTryAgain }} />
  return (
    <div className={styles.failed} role="alert">
      <Icon of={CircleExclamationPoint} size={40} />
      <span className={text.bodyMedium}>{mediaDetailsTexts.videoFailed}</span>
      <Button look="outlined" onClick={status === 'failed' ? () => void bloc.convert(item) : onTryAgain}>
        {commonTexts.actionTryAgain}
      </Button>
    </div>
  )
}

function Unplayable({ item, onTryAgain }: FailedVideoProps) {
  const shareMedia = useShareMedia()
  return (
    <div className={styles.failed} role="alert">
      <Icon of={FileVideo} size={40} />
      <span className={text.bodyMedium}>{texts.notPlayable}</span>
      <Button look="outlined" onClick={() => void shareMedia([item])}>
        {texts.share}
      </Button>
      <Button onClick={onTryAgain}>{commonTexts.actionTryAgain}</Button>
    </div>
  )
}
