import { useEffect, useEffectEvent, useRef } from 'react'
import { closePhoneCamera, openPhoneCamera } from '../../platform/phone_camera'
import text from '../../theme/text.module.css'
import styles from './align_view.module.css'

interface AlignViewProps {
  readonly side: 'front' | 'back'
  readonly hint: string
  /** The user doesn't lend the phone's camera, or it has none. */
  readonly onRefused: () => void
}

/** What lies before the phone, with the outline that the trail camera must fit into. */
export function AlignView({ side, hint, onRefused }: AlignViewProps) {
  const view = useRef<HTMLVideoElement>(null)
  const refuse = useEffectEvent(onRefused)
  // Also ends while another page covers this one.
  useEffect(() => {
    let isOver = false
    const opened = openPhoneCamera()
    opened.then(
      picture => {
        if (view.current && !isOver) view.current.srcObject = picture
      },
      () => !isOver && refuse(),
    )
    return () => {
      isOver = true
      opened.then(closePhoneCamera, () => {})
    }
  }, [])
  return (
    <div className={styles.stage}>
      <video ref={view} autoPlay muted playsInline tabIndex={-1} />
      <p className={`${styles.hint} ${text.bodyLarge}`}>{hint}</p>
      <svg className={styles.outline} viewBox="0 0 100 140" aria-hidden="true">
        <rect x="12" y="10" width="76" height="120" rx="10" />
        {side === 'front' ? (
          <>
            <circle cx="50" cy="62" r="12" />
            <rect x="26" y="22" width="48" height="22" rx="4" />
            <path d="M32 96h36M36 108h28" />
          </>
        ) : (
          <path d="M12 48h76M12 92h76M40 48v44M60 48v44" />
        )}
      </svg>
    </div>
  )
}
