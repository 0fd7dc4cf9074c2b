import CircularProgress from '@mui/material/CircularProgress'
import Dialog from '@mui/material/Dialog'
import Drawer from '@mui/material/Drawer'
import Snackbar from '@mui/material/Snackbar'
import { Suspense, useState } from 'react'
import { Boundary } from '../kernel/boundary'
import { commonTexts } from '../kernel/common_texts'
import { Feedback, type Overlay } from '../kernel/feedback'
import { useInstance } from '../kernel/page_context'
import { useValue } from '../kernel/state'
import text from '../theme/text.module.css'
import { DialogTextButton, PlainDialog } from './dialog_frames'
import styles from './feedback_overlay.module.css'

const barrier = { backdrop: { sx: { backgroundColor: 'rgb(0 0 0 / 38%)' } } }
const bare = { backgroundColor: 'transparent', backgroundImage: 'none', boxShadow: 'none' }
const messageStaysMs = 4000

export default function FeedbackOverlay() {
  const feedback = useInstance(Feedback)
  const overlays = useValue(feedback.overlays)
  const message = useValue(feedback.message)
  const [drawn, setDrawn] = useState(overlays)
  // A closed one is drawn until it has faded out.
  const missing = overlays.filter(overlay => !drawn.includes(overlay))
  if (missing.length > 0) setDrawn([...drawn, ...missing])
  return (
    <>
      {drawn.map(overlay => (
        <OverlayFrame
          key={overlay.id}
          overlay={overlay}
          isOpen={overlays.includes(overlay)}
          onGone={() => setDrawn(rest => rest.filter(other => other !== overlay))}
        />
      ))}
      <Snackbar
        key={message?.id}
        className={styles.place}
        open={message !== undefined}
        autoHideDuration={messageStaysMs}
        onClose={(_, reason) => message && reason !== 'clickaway' && feedback.hideMessage(message.id)}
      >
        <div role="status" className={`${styles.message} ${text.bodyMedium}`} data-type={message?.type}>
          {message?.text}
        </div>
      </Snackbar>
    </>
  )
}

interface FrameProps {
  readonly overlay: Overlay
  readonly isOpen: boolean
  readonly onGone: () => void
}

function OverlayFrame({ overlay, isOpen, onGone }: FrameProps) {
  const { kind, isClosable, Content, argument, close, title } = overlay
  const onClose = () => isClosable && close()
  const content = Content && (
    <Boundary where={kind} failed={() => <BrokenDialog close={close} />}>
      <Suspense>
        <Content argument={argument} close={close} />
      </Suspense>
    </Boundary>
  )
  if (kind === 'sheet') {
    return (
      <Drawer
        anchor="bottom"
        open={isOpen}
        onClose={onClose}
        slotProps={{ ...barrier, paper: { sx: { backgroundColor: 'var(--sheet)', borderRadius: '28px 28px 0 0' } } }}
        onTransitionEnd={() => !isOpen && onGone()}
      >
        {content}
      </Drawer>
    )
  }
  return (
    <Dialog
      open={isOpen}
      onClose={onClose}
      fullWidth={kind === 'dialog'}
      maxWidth="xs"
      slotProps={{ ...barrier, paper: { sx: bare }, transition: { onExited: onGone } }}
    >
      {content ?? (
        <div className={styles.progress}>
          <CircularProgress aria-label={title ?? commonTexts.loading} />
          {title && <span className={text.titleLarge}>{title}</span>}
        </div>
      )}
    </Dialog>
  )
}

/** Also stands for one whose code didn't arrive. */
function BrokenDialog({ close }: { close: () => void }) {
  return (
    <PlainDialog
      title={commonTexts.somethingWentWrongError}
      actions={<DialogTextButton label={commonTexts.actionClose} onPressed={close} />}
    />
  )
}
