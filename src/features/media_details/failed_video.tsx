import { CircleExclamationPoint, FileVideo } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { commonTexts } from '../../kernel/common_texts'
import { marked } from '../../kernel/labels'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import { VideoSource } from '../../media/video_source'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { isNeverPlayed, videoUrl } from '../../models/gallery/media_url'
import text from '../../theme/text.module.css'
import { Icon } from '../../widgets/icons/icon'
import { useShareMedia } from '../../widgets/sharing/use_share_media'
import { useRetryWhenBack } from '../../widgets/states/use_retry_when_back'
import { Button } from '../../widgets/touch/button'
import { ConvertVideoBloc } from './convert_video_bloc'
import { mediaDetailsTexts } from './media_details_texts'
import { videoConversionTexts as texts } from './video_conversion_texts'
import styles from './video_player.module.css'
import { VideoWait } from './video_wait'

interface FailedVideoProps {
  readonly item: GalleryItemModel
  /** Else nothing has come at all, and nothing can be found out. */
  readonly wasRefused: boolean
  readonly onTryAgain: () => void
}

/**
 * Stands where a video doesn't play. One that is there all the same is loaded whole and converted if need be; where that
 * doesn't help either, the file itself is all that can be offered.
 */
export function FailedVideo({ item, wasRefused, onTryAgain }: FailedVideoProps) {
  const bloc = useInstance(ConvertVideoBloc)
  const conversion = useValue(bloc.conversions).get(item.imageGuid)
  const isThere = useIsThere(videoUrl(item) ?? '', wasRefused)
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

  const isConverting = status === 'loading' || status === 'converting'
  const isWaiting = isConverting || (!status && isThere !== false)
  const isHopeless = status === 'converted' || (conversion?.status === 'failed' && conversion.cause === 'video')
  const retry = status === 'failed' ? () => void bloc.convert(item) : onTryAgain
  // Also while it isn't known whether the video is there: it may only have lacked the connection.
  useRetryWhenBack(isConverting || isHopeless ? undefined : retry)

  if (isWaiting) {
    const percent = conversion?.status === 'converting' ? Math.round(conversion.done * 100) : undefined
    return (
      <VideoWait {...marked('mediaDetails_video_converting')}>
        {percent === undefined ? texts.preparing : texts.converting(percent)}
      </VideoWait>
    )
  }
  if (isHopeless) return <UnplayableVideo item={item} />
  return (
    <div className={styles.failed} role="alert">
      <Icon of={CircleExclamationPoint} size={40} />
      <span className={text.bodyMedium}>{mediaDetailsTexts.videoFailed}</span>
      <Button look="outlined" onClick={retry}>
        {commonTexts.actionTryAgain}
      </Button>
    </div>
  )
}

function UnplayableVideo({ item }: Pick<FailedVideoProps, 'item'>) {
  const shareMedia = useShareMedia()
  return (
    <div className={styles.failed} role="alert">
      <Icon of={FileVideo} size={40} />
      <span className={text.bodyMedium}>{texts.notPlayable}</span>
      <Button look="outlined" onClick={() => void shareMedia([item])}>
        {texts.share}
      </Button>
    </div>
  )
}

/** Undefined until it is known. What no browser plays wasn't tried, so nothing speaks against it. */
function useIsThere(url: string, isAsked: boolean): boolean | undefined {
  const source = useInstance(VideoSource)
  const [isThere, setIsThere] = useState<boolean | undefined>(isNeverPlayed(url) || (isAsked ? undefined : false))
  useEffect(() => {
    if (isNeverPlayed(url) || !isAsked) return
    let isOpen = true
    void source.isThere(url).then(answer => isOpen && setIsThere(answer))
    return () => {
      isOpen = false
    }
  }, [source, url, isAsked])
  return isThere
}
