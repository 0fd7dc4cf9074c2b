import { CircleExclamationPoint, FileVideo } from 'lucide-react'
import { useEffect, useState } from 'react'
import { commonTexts } from '../../kernel/common_texts'
import { marked } from '../../kernel/labels'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import { VideoSource } from '../../media/video_source'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { videoUrl } from '../../models/gallery/media_url'
import text from '../../theme/text.module.css'
import { Icon } from '../../widgets/icons/icon'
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

/** Stands where a video doesn't play: to try again, or, when the browser doesn't know its kind, to have it converted. */
export function FailedVideo({ item, onTryAgain }: FailedVideoProps) {
  const source = useInstance(VideoSource)
  const bloc = useInstance(ConvertVideoBloc)
  const conversion = useValue(bloc.conversions).get(item.imageGuid)
  const [isThere, setIsThere] = useState(false)
  const url = videoUrl(item) ?? ''
  useEffect(() => {
    let isOpen = true
    void source.isThere(url).then(answer => isOpen && setIsThere(answer))
    return () => {
      isOpen = false
    }
  }, [source, url])
  const isConverted = conversion?.status === 'converted'
  const convert = async () => {
    if (await bloc.convert(item)) onTryAgain()
  }

  if (conversion?.status === 'loading' || conversion?.status === 'converting') {
    const percent = conversion.status === 'converting' ? Math.round(conversion.done * 100) : undefined
    return (
      <div className={styles.failed} role="status" {...marked('mediaDetails_video_converting')}>
        <div className={styles.ring}>
          <LoadingView />
        </div>
        <span className={text.bodyMedium}>{percent === undefined ? texts.preparing : texts.converting(percent)}</span>
      </div>
    )
  }
  // A converted one that doesn't play either would only be converted again.
  const canConvert = isThere && !isConverted
  return (
    <div className={styles.failed} role="alert">
      <Icon of={canConvert ? FileVideo : CircleExclamationPoint} size={40} />
      <span className={text.bodyMedium}>
        {conversion?.status === 'failed'
          ? texts.failed
          : canConvert
            ? texts.unknownKind
            : mediaDetailsTexts.videoFailed}
      </span>
      {canConvert ? (
        <Button look="outlined" onClick={() => void convert()} {...marked('mediaDetails_video_convert')}>
          {texts.convert}
        </Button>
      ) : (
        <Button look="outlined" onClick={onTryAgain}>
          {commonTexts.actionTryAgain}
        </Button>
      )}
    </div>
  )
}
