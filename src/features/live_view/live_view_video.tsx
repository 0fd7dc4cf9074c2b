import { Play, Volume2 } from 'lucide-react'
import { type RefObject, useEffect, useState } from 'react'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { MockableImageWidget } from '../../media/mockable_image_widget'
import type { RequestPriority } from '../../media/request_priority'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import screenReader from '../../theme/screen_reader_only.module.css'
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
  const { isRendering, ratio, isWaitingForTap } = useObservableValue(picture.state)
  const { isMuted, playWithSound } = usePlaying(video)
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
      {!isRendering && !isWaitingForTap && (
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
      <p className={screenReader.only} role="status">
        {isRendering && !isReconnecting && texts.liveViewTime}
      </p>
      {isWaitingForTap ? (
        <div className={styles.play}>
          <GlassButton look="tinted" icon={Play} label={texts.showPicture} onTap={playWithSound} />
        </div>
      ) : (
        isRendering &&
        isMuted && (
          <div className={styles.sound}>
            <GlassButton look="tinted" icon={Volume2} label={texts.soundOn} onTap={playWithSound} />
          </div>
        )
      )}
    </div>
  )
}

const isRefused = (error: unknown) => error instanceof DOMException && error.name === 'NotAllowedError'

/**
 * Plays the camera's stream, and reports when there is a picture. Browsers don't play sound before the user has tapped
 * something, so the video may start muted. In Low Power Mode, iPhones don't even play muted videos before a tap.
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
    const hasFrameCallback = 'requestVideoFrameCallback' in element
    let frame = 0
    const waitForFrame = () => {
      if (hasFrameCallback) frame = element.requestVideoFrameCallback(onFrame)
      else (element as HTMLVideoElement).addEventListener('timeupdate', onFrame, { once: true })
    }
    const onFrame = () => {
      // A video that waits for a tap may already have a frame, but doesn't show it.
      if (element.paused) return waitForFrame()
      reportPicture()
      setTimeout(() => {
        for (const track of stream.getAudioTracks()) playing.addTrack(track)
      })
    }
    waitForFrame()

    const playMuted = () => {
      element.muted = true
      setIsMuted(true)
      element.play().catch(error => isRefused(error) && picture.setWaitingForTap(stream, true))
    }
    const listeners = {
      resize: () => picture.isRendering && reportPicture(),
      play: () => picture.setWaitingForTap(stream, false),
      // Safari doesn't refuse sound when the video starts. It pauses the video later, when the sound is added.
      pause: () => {
        if (!element.paused || element.ended || !playing.active) return
        if (element.muted) picture.setWaitingForTap(stream, true)
        else playMuted()
      },
    }
    for (const [event, listener] of Object.entries(listeners)) element.addEventListener(event, listener)
    if (navigator.userActivation?.hasBeenActive === false) playMuted()
    else element.play().catch(error => isRefused(error) && playMuted())
    return () => {
      if (hasFrameCallback) element.cancelVideoFrameCallback(frame)
      for (const [event, listener] of Object.entries(listeners)) element.removeEventListener(event, listener)
      element.removeEventListener('timeupdate', onFrame)
      element.srcObject = null
    }
  }, [video, stream, picture])

  /** Call this when the user taps a button. */
  const playWithSound = () => {
    if (!video.current) return
    video.current.muted = false
    setIsMuted(false)
    video.current.play().catch(() => {})
  }
  return { isMuted, playWithSound }
}
