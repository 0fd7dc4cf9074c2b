import { useCallback, useEffect, useRef, useState } from 'react'
import { ConnectivityUseCase } from '../../cloud/connectivity_use_case'
import { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { PlayableVideoUrlProvider } from '../../media/playable_video_url_provider'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { getVideoUrl, isUnsupportedVideoUrl } from '../../models/gallery/media_url'
import { useRetryWhenOnline } from '../../widgets/states/use_retry_when_online'
import { ConvertVideoBloc } from './convert_video_bloc'
import { mediaDetailsTexts } from './media_details_texts'
import type { MediaGestures } from './media_gestures'
import { VideoControls } from './video_controls'
import { VideoLoadingView } from './video_loading_view'
import { VideoPlaybackController, type VideoUrlProvider } from './video_playback_controller'
import { VideoPlaybackFailureView } from './video_playback_failure_view'
import styles from './video_player.module.css'

interface VideoPlayerProps {
  readonly item: GalleryItemModel
  readonly ratio: number
  readonly gestures: MediaGestures
  readonly onSize: (width: number, height: number) => void
}

/** The video player. It covers the item's still image and exists only for the current item. */
export function VideoPlayer({ item, ratio, gestures, onSize }: VideoPlayerProps) {
  const findUrl = useVideoUrlProvider(item)
  const [playback, setPlayback] = useState<VideoPlaybackController>()
  const attach = useCallback(
    (video: HTMLVideoElement) => {
      const opened = new VideoPlaybackController(video, findUrl)
      setPlayback(opened)
      return () => opened.dispose()
    },
    [findUrl],
  )
  return (
    <>
      <video
        ref={attach}
        className={styles.video}
        tabIndex={-1}
        playsInline
        disablePictureInPicture
        onLoadedMetadata={({ currentTarget: { videoWidth, videoHeight } }) => onSize(videoWidth, videoHeight)}
        {...getTestIdAttributes('mediaDetails_video_player')}
      />
      {playback && <Overlay item={item} playback={playback} gestures={gestures} ratio={ratio} />}
    </>
  )
}

interface OverlayProps {
  readonly item: GalleryItemModel
  readonly playback: VideoPlaybackController
  readonly gestures: MediaGestures
  readonly ratio: number
}

function Overlay({ item, playback, gestures, ratio }: OverlayProps) {
  const phase = useObservableValue(playback.state, state => state.phase)
  const isStalled = useObservableValue(playback.state, state => state.isStalled)
  const isSilent = useObservableValue(playback.state, state => state.receivesNoData)
  const isRevealed = useObservableValue(gestures.isInformationOpen)
  const wasRevealed = useRef(false)
  const connectivity = useDependency(ConnectivityUseCase)
  useRetryWhenOnline(() => playback.onBackOnline(connectivity.lostRequests))

  useEffect(() => {
    const taps = gestures.taps.subscribe(() => playback.tap())
    return () => taps.unsubscribe()
  }, [gestures, playback])
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      playback.showControls()
      const isForOther = event.target instanceof Element && event.target.closest('button, a, input, [role="dialog"]')
      if (event.key !== ' ' || isForOther) return
      event.preventDefault()
      playback.togglePlaying()
    }
    addEventListener('keydown', press)
    return () => removeEventListener('keydown', press)
  }, [playback])
  useEffect(() => {
    if (isRevealed !== wasRevealed.current) playback.collapse(isRevealed)
    wasRevealed.current = isRevealed
  }, [isRevealed, playback])

  return (
    <div className={styles.over}>
      <div className={styles.frame} style={{ '--ratio': ratio }}>
        {phase === 'failed' ? (
          <VideoPlaybackFailureView item={item} wasRefused={!isSilent} onTryAgain={() => playback.tryAgain()} />
        ) : phase === 'opening' || isStalled ? (
          <VideoLoadingView>{isSilent && mediaDetailsTexts.videoIsSlow}</VideoLoadingView>
        ) : (
          <VideoControls playback={playback} onExpand={gestures.closeInformation} />
        )}
      </div>
    </div>
  )
}

/** Returns a function that finds the URL of the video. After a failure, it reloads the item if the URL has expired. */
function useVideoUrlProvider(item: GalleryItemModel): VideoUrlProvider {
  const source = useDependency(PlayableVideoUrlProvider)
  const conversion = useDependency(ConvertVideoBloc)
  const gallery = useDependency(GalleryBloc)
  const latest = useRef(item)
  latest.current = item
  return useCallback(
    async (wasRefused, signal) => {
      const converted = conversion.urlOf(latest.current)
      if (converted) return converted
      const url = getVideoUrl(latest.current) ?? ''
      // No browser can play this format. Without a URL, the video is converted at once instead of trying to play it
      // first.
      if (isUnsupportedVideoUrl(url)) return ''
      if (!wasRefused || !(await source.isExpired(url))) return url && source.open(url, signal)
      const fresh = await gallery.reloadItem(latest.current)
      return source.open(getVideoUrl(fresh ?? latest.current) ?? '', signal)
    },
    [source, conversion, gallery],
  )
}
