import { ImageOff } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { AppLogger } from '../../diagnostics/app_logger'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { useNetworkImage } from '../../media/use_network_image'
import { avatarSourceUrl } from '../../models/gallery/media_url'
import text from '../../theme/text.module.css'
import { toFullImageUrl } from '../../utils/full_image_url'
import { PageFrame } from '../../widgets/frames/page_frame'
import { CenteredLoadingSpinner, PlaceholderWidget } from '../../widgets/states/placeholders_and_shimmering_skeletons'
import { Button } from '../../widgets/touch/button'
import { CircularCropViewer, type CropViewerImperativeHandle } from './circular_crop_viewer'
import styles from './deer_profile_crop_page.module.css'
import type { DeerProfileCropArgs } from './deer_profiles_routes'
import { deerProfilesTexts as texts } from './deer_profiles_texts'

/** After this time, the page offers to choose another photo. */
const loadingTimeoutMs = 30_000

/** Lets the user crop a photo to the deer's face. */
export default function DeerProfileCropPage({ argument: { item, onCropped }, close }: PageProps<DeerProfileCropArgs>) {
  const feedback = useDependency(Feedback)
  const source = toFullImageUrl(avatarSourceUrl(item))
  const picture = useNetworkImage(source, { group: 'mediaDetails', order: 0 })
  const cropper = useRef<CropViewerImperativeHandle>(null)
  const [isShown, setIsShown] = useState(false)
  const [isCutting, setIsCutting] = useState(false)
  const cut = async () => {
    feedback.clearMessage()
    setIsCutting(true)
    try {
      if (cropper.current) onCropped(await cropper.current.crop())
    } catch (error) {
      AppLogger.e(`Cropping a deer's photo failed: ${error}`)
      feedback.showMessage(texts.cropFailed, { type: 'error', staticText: true })
      setIsCutting(false)
    }
  }
  const isLoading = picture.status === 'loading'
  const [isTimedOut, setIsTimedOut] = useState(false)
  useEffect(() => {
    if (!isLoading) return
    const timer = setTimeout(() => setIsTimedOut(true), loadingTimeoutMs)
    return () => clearTimeout(timer)
  }, [isLoading])
  const hasFailed = picture.status === 'failed' || (isLoading && isTimedOut)
  return (
    <PageFrame
      title={texts.cropTitle}
      content="fills"
      bottom={
        !hasFailed && (
          <Button
            look="filled"
            disabled={!isShown}
            isWorking={isCutting}
            onClick={() => void cut()}
            {...getTestIdAttributes('deer_crop_choose')}
          >
            {texts.choose}
          </Button>
        )
      }
    >
      {picture.status === 'shown' && (
        <div className={styles.stage}>
          <p className={`${styles.hint} ${text.bodyLarge}`} aria-hidden="true">
            {texts.cropHint}
          </p>
          <CircularCropViewer
            key={picture.url}
            url={picture.url}
            cropper={cropper}
            onShown={() => setIsShown(true)}
            onBroken={picture.onBroken}
          />
        </div>
      )}
      {isLoading && !isTimedOut && <CenteredLoadingSpinner />}
      {hasFailed && (
        <PlaceholderWidget
          image={ImageOff}
          title={texts.photoFailed}
          message={texts.photoFailedHint}
          action={{ label: commonTexts.actionBack, onTap: () => close() }}
        />
      )}
    </PageFrame>
  )
}
