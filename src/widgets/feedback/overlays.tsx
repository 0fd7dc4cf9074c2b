import { Dialog } from '@base-ui/react/dialog'
import { Drawer } from '@base-ui/react/drawer'
import { type ReactNode, Suspense, useState } from 'react'
import { Boundary } from '../../kernel/boundary'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback, type Overlay } from '../../kernel/feedback'
import { PageScope, useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import { DialogTextButton, PlainDialog } from '../frames/dialog_frames'
import styles from './overlays.module.css'

/** Draws the dialogs and sheets that are open, each with what its page holds. */
export default function Overlays() {
  const overlays = useValue(useInstance(Feedback).overlays)
  const [drawn, setDrawn] = useState(overlays)
  // A closed one is drawn until it has left the screen.
  const missing = overlays.filter(overlay => !drawn.includes(overlay))
  if (missing.length > 0) setDrawn([...drawn, ...missing])
  return drawn.map(overlay => (
    <PageScope key={overlay.id} page={overlay.page}>
      <OverlayFrame
        overlay={overlay}
        isOpen={overlays.includes(overlay)}
        onGone={() => setDrawn(rest => rest.filter(other => other !== overlay))}
      />
    </PageScope>
  ))
}

interface FrameProps {
  readonly overlay: Overlay
  readonly isOpen: boolean
  readonly onGone: () => void
}

function OverlayFrame({ overlay, isOpen, onGone }: FrameProps) {
  const { kind, isClosable, Content, argument, close } = overlay
  const Frame = kind === 'sheet' ? SheetFrame : DialogFrame
  return (
    <Frame
      open={isOpen}
      onOpenChange={willOpen => !willOpen && isClosable && close()}
      onOpenChangeComplete={hasOpened => !hasOpened && onGone()}
      disablePointerDismissal={!isClosable}
    >
      <Boundary where={kind} failed={() => <BrokenDialog close={close} />}>
        <Suspense>
          <Content argument={argument} close={close} />
        </Suspense>
      </Boundary>
    </Frame>
  )
}

interface RootProps {
  readonly open: boolean
  readonly onOpenChange: (willOpen: boolean) => void
  readonly onOpenChangeComplete: (hasOpened: boolean) => void
  readonly disablePointerDismissal: boolean
  readonly children: ReactNode
}

function DialogFrame({ children, ...root }: RootProps) {
  return (
    <Dialog.Root {...root}>
      <Dialog.Portal>
        <Dialog.Backdrop className={styles.barrier} />
        <Dialog.Viewport className={styles.place}>
          <Dialog.Popup className={styles.dialog}>{children}</Dialog.Popup>
        </Dialog.Viewport>
      </Dialog.Portal>
    </Dialog.Root>
  )
}

function SheetFrame({ children, ...root }: RootProps) {
  return (
    <Drawer.Root {...root}>
      <Drawer.Portal>
        <Drawer.Backdrop className={styles.barrier} />
        <Drawer.Viewport className={styles.foot}>
          <Drawer.Popup className={styles.sheet}>
            <div className={styles.handle} />
            <Drawer.Content className={styles.content}>{children}</Drawer.Content>
          </Drawer.Popup>
        </Drawer.Viewport>
      </Drawer.Portal>
    </Drawer.Root>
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
