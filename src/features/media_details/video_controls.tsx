import { FastForward, Maximize, Minimize, Pause, Play, Rewind } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import text from '../../theme/text.module.css'
import { Icon, type IconComponent } from '../../widgets/icons/icon'
import { IconButton } from '../../widgets/touch/button'
import { enterFullScreen, isFullScreenSupported, leaveFullScreen } from './full_screen'
import { mediaDetailsTexts as texts } from './media_details_texts'
import styles from './video_controls.module.css'
import { formatPlayTime, type VideoPlaybackController } from './video_playback_controller'

interface VideoControlsProps {
  readonly playback: VideoPlaybackController
  /** Called when the user starts a video that the information panel covers. Must close the panel. */
  readonly onExpand: () => void
}

const seekEveryMs = 100

export function VideoControls({ playback, onExpand }: VideoControlsProps) {
  const { controls, isPlaying, duration } = useObservableValue(playback.state)
  if (controls === 'collapse') {
    return (
      <div className={styles.controls}>
        <RoundButton
          icon={Play}
          size={48}
          {...getTestIdAttributes('mediaDetails_video_playicon', { label: texts.play })}
          onTap={() => {
            onExpand()
            playback.togglePlaying()
          }}
        />
        <span className={`${styles.length} ${text.labelMedium}`}>{formatPlayTime(duration)}</span>
      </div>
    )
  }
  // Hidden controls remain accessible by keyboard and screen reader.
  return (
    <div className={styles.controls} data-hidden={controls === 'hide'}>
      <RoundButton icon={Rewind} size={28} aria-label={texts.back} onTap={() => playback.skip(-1)} />
      <RoundButton
        icon={isPlaying ? Pause : Play}
        size={48}
        aria-label={isPlaying ? texts.pause : texts.play}
        onTap={() => playback.togglePlaying()}
      />
      <RoundButton icon={FastForward} size={28} aria-label={texts.forward} onTap={() => playback.skip(1)} />
      <SeekBar playback={playback} />
    </div>
  )
}

interface RoundButtonProps {
  readonly icon: IconComponent
  readonly size: number
  readonly onTap: () => void
  readonly 'aria-label'?: string
  readonly 'data-testid'?: string
}

function RoundButton({ icon, size, onTap, ...label }: RoundButtonProps) {
  return (
    <button type="button" className={styles.round} data-pulls onClick={onTap} {...label}>
      <Icon of={icon} size={size} isFilled />
    </button>
  )
}

function SeekBar({ playback }: { playback: VideoPlaybackController }) {
  const { position, duration } = useObservableValue(playback.state)
  const [dragged, setDragged] = useState<number>()
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  const shown = dragged ?? position

  const drag = (seconds: number) => {
    if (dragged === undefined) playback.beginSeeking()
    setDragged(seconds)
    clearTimeout(timer.current)
    timer.current = setTimeout(() => playback.seek(seconds), seekEveryMs)
  }
  const drop = () => {
    if (dragged === undefined) return
    clearTimeout(timer.current)
    playback.endSeeking(dragged)
    setDragged(undefined)
  }

  return (
    <div className={styles.bar}>
      <span className={`${styles.time} ${text.labelMedium}`}>
        {`${formatPlayTime(shown)} / ${formatPlayTime(duration)}`}
      </span>
      <input
        type="range"
        className={styles.slider}
        style={{ '--played': duration > 0 ? shown / duration : 0 }}
        min={0}
        max={Math.max(duration, 0.001)}
        step="any"
        value={shown}
        aria-label={texts.seek}
        aria-valuetext={formatPlayTime(shown)}
        onChange={event => drag(event.currentTarget.valueAsNumber)}
        onPointerUp={drop}
        onPointerCancel={drop}
        onKeyUp={drop}
      />
      {isFullScreenSupported() && <FullScreenButton />}
    </div>
  )
}

function FullScreenButton() {
  const [isFull, setIsFull] = useState(document.fullscreenElement !== null)
  useEffect(() => {
    const update = () => setIsFull(document.fullscreenElement !== null)
    document.addEventListener('fullscreenchange', update)
    return () => document.removeEventListener('fullscreenchange', update)
  }, [])
  return (
    <IconButton
      icon={isFull ? Minimize : Maximize}
      aria-label={isFull ? texts.leaveFullScreen : texts.fullScreen}
      onClick={() => (isFull ? leaveFullScreen() : void enterFullScreen(document.documentElement))}
    />
  )
}
