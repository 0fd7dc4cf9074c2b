import { Volume2 } from 'lucide-react'
import { type RefObject, useEffect, useState } from 'react'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { MockableImageWidget } from '../../media/mockable_image_widget'
import type { RequestPriority } from '../../media/request_priority'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import text from '../../theme/text.module.css'
import { GlassButton } from '../../widgets/touch/glass_button'
import { Spinner } from '../../widgets/touch/spinner'
import { liveViewTexts as texts } from './live_view_texts'
import styles from './live_view_video.module.css'
import { defaultLiveVideoAspectRatio, LiveVideoStreamStore } from './session/live_video_stream_store'

interface LiveViewVideoProps {
  readonly camera: AppCameraModel
  readonly video: RefObject<HTMLVideoElement | null>
  readonly isReconnecting: boolean
}

const priority: RequestPriority = { group: 'home', order: 0 }

/** The live video. Until it starts, the camera's latest photo is shown. */
export function LiveViewVideo({ camera, video, isReconnecting }: LiveViewVideoProps) {
  const picture = useDependency(LiveVideoStreamStore)
  const { isRendering, ratio } = useObservableValue(picture.state)
  const sound = usePlaying(video)
  // The thumbnail is usually cached. Its quality is good enough, because the page shows it blurred.
  const [lastPhoto] = camera.thumbnailPaths ?? camera.imagePaths ?? []
  return (
    <div className={styles.video} style={{ '--ratio': isRendering ? ratio : defaultLiveVideoAspectRatio }}>
      {!isRendering && lastPhoto && (
        <div className={styles.lastPhoto}>
          <MockableImageWidget source={lastPhoto} alt="" priority={priority} failed={<span />} />
        </div>
      )}
      {/* biome-ignore lint/a11y/useMediaCaption: there is no speech to caption */}
      <video ref={video} playsInline data-shown={isRendering} aria-label={texts.picture(camera.name)} />
      {!isRendering && (
        <div className={styles.loading} role="status">
          <Spinner />
          <strong className={text.titleMedium}>{isReconnecting ? texts.reconnecting : texts.liveViewLoading}</strong>
          {!isReconnecting && <span className={text.bodyMedium}>{texts.liveViewLoadingHint}</span>}
        </div>
      )}
      <div className={styles.veil} data-shown={isRendering && isReconnecting} role="status">
        {isRendering && isReconnecting && (
          <>
            <Spinner />
            <strong className={text.titleMedium}>{texts.reconnecting}</strong>
          </>
        )}
      </div>
      {isRendering && sound.isMuted && (
        <div className={styles.sound}>
          <GlassButton look="tinted" icon={Volume2} label={texts.soundOn} onTap={sound.turnOn} />
        </div>
      )}
    </div>
  )
}

/**
 * Plays the camera's stream, and reports when there is a picture. Browsers don't play sound before the user has tapped
 * something, so the video may start muted.
 */
function usePlaying(video: RefObject<HTMLVideoElement | null>) {
  const picture = useDependency(LiveVideoStreamStore)
  const stream = useObservableValue(picture.stream)
  const [isMuted, setIsMuted] = useState(false)

  useEffect(() => {
    const element = video.current
    if (!element || !stream) return
    // Adds the sound after the first frame. Otherwise some phones wouldn't show the video until the speaker is ready.
    const playing = new MediaStream(stream.getVideoTracks())
    element.srcObject = playing
    const reportPicture = () => picture.onPicture(stream, { width: element.videoWidth, height: element.videoHeight })
    const onFirstFrame = () => {
      reportPicture()
      setTimeout(() => {
        for (const track of stream.getAudioTracks()) playing.addTrack(track)
      })
    }
    const hasFrames = 'requestVideoFrameCallback' in element
    const frame = hasFrames ? element.requestVideoFrameCallback(onFirstFrame) : 0
    if (!hasFrames) (element as HTMLVideoElement).addEventListener('timeupdate', onFirstFrame, { once: true })
    const resized = () => picture.isRendering && reportPicture()
    element.addEventListener('resize', resized)
    const mute = () => {
      element.muted = true
      setIsMuted(true)
    }
    if (navigator.userActivation?.hasBeenActive === false) mute()
    element.play().catch((error: unknown) => {
      if (!(error instanceof DOMException) || error.name !== 'NotAllowedError') return
      mute()
      element.play().catch(() => {})
    })
    return () => {
      if (hasFrames) element.cancelVideoFrameCallback(frame)
      element.removeEventListener('resize', resized)
      element.removeEventListener('timeupdate', onFirstFrame)
      element.srcObject = null
    }
  }, [video, stream, picture])

  const turnOn = () => {
    if (video.current) video.current.muted = false
    setIsMuted(false)
  }
  return { isMuted, turnOn }
}
