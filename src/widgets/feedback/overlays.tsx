import { Dialog } from '@base-ui/react/dialog'
import { Drawer } from '@base-ui/react/drawer'
import { type ReactNode, Suspense, useEffect, useEffectEvent, useRef, useState } from 'react'
import { Boundary } from '../../kernel/boundary'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback, type Overlay } from '../../kernel/feedback'
import { PageScope, useInstance, useRouter } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import { DialogTextButton, PlainDialog } from '../frames/dialog_frames'
import { DialogNameContext } from '../frames/dialog_name'
import styles from './overlays.module.css'

/**
 * Draws the dialogs and sheets that are open, each with what its page holds. While another page lies over theirs, one that
 * has opened by itself, they wait with all that was typed in them.
 */
export default function Overlays() {
  const overlays = useValue(useInstance(Feedback).overlays)
  const topPage = useValue(useRouter().pages).at(-1)
  const [drawn, setDrawn] = useState(overlays)
  // A closed one is drawn until it has left the screen.
  const missing = overlays.filter(overlay => !drawn.includes(overlay))
  if (missing.length > 0) setDrawn([...drawn, ...missing])
  return drawn.map(overlay => (
    <PageScope key={overlay.id} page={overlay.page}>
      <OverlayFrame
        overlay={overlay}
        isOver={!overlays.includes(overlay)}
        isCovered={overlay.page !== undefined && overlay.page !== topPage}
        onGone={() => setDrawn(rest => rest.filter(other => other !== overlay))}
      />
    </PageScope>
  ))
}

interface FrameProps {
  readonly overlay: Overlay
  readonly isOver: boolean
  readonly isCovered: boolean
  readonly onGone: () => void
}

function OverlayFrame({ overlay, isOver, isCovered, onGone }: FrameProps) {
  const { kind, frame, isClosable, closesOnTapBeside, Content, argument, close } = overlay
  const Frame = kind === 'dialog' ? DialogFrame : frame === 'own' ? ScreenFrame : SheetFrame
  const [name, setName] = useState<string>()
  const [hasLeft, setHasLeft] = useState(false)
  const gone = useEffectEvent(onGone)
  useEffect(() => {
    if (isOver && hasLeft) gone()
  }, [isOver, hasLeft])
  return (
    <Frame
      open={!isOver && !isCovered}
      onOpenChange={willOpen => !willOpen && isClosable && close()}
      onOpenChangeComplete={hasOpened => setHasLeft(!hasOpened)}
      disablePointerDismissal={!closesOnTapBeside}
      name={name}
    >
      <Boundary where={kind} failed={() => <BrokenDialog close={close} />}>
        <Suspense>
          <DialogNameContext value={setName}>
            <Content argument={argument} close={close} />
          </DialogNameContext>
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
  /** Where the content has no title. */
  readonly name: string | undefined
  readonly children: ReactNode
}

/** Where in a page the latest dialog was opened from, also when that led through a menu or another dialog. */
let lastOpener: HTMLElement | undefined

function findOpener(): HTMLElement | undefined {
  const { activeElement: focused, body } = document
  // The entry goes with its menu, the button stays.
  const button = document.getElementById(focused?.closest('[role="menu"]')?.getAttribute('aria-labelledby') ?? '')
  const opener = button ?? (focused instanceof HTMLElement ? focused : undefined)
  // Some browsers give no focus to what a finger taps.
  if (opener === body) lastOpener = undefined
  else if (opener?.closest('#app')) lastOpener = opener
  return lastOpener
}

/**
 * Focus on the first control could scroll a long text's beginning away. A field that takes the focus itself, since the
 * user is to type at once, keeps it. In the end it goes back to where it was before any of that, unless the answer has led
 * to something else.
 */
function useFocusPlaces() {
  const popup = useRef<HTMLDivElement>(null)
  const [opener] = useState(findOpener)
  const isFree = () => [null, document.body].includes(document.activeElement as HTMLElement | null)
  const hasFocus = () => popup.current?.contains(document.activeElement) === true
  return {
    ref: popup,
    initialFocus: () => !hasFocus() && popup.current,
    finalFocus: () => (isFree() || hasFocus()) && (opener?.isConnected ? opener : true),
  }
}

function DialogFrame({ name, children, ...root }: RootProps) {
  const focus = useFocusPlaces()
  return (
    <Dialog.Root {...root}>
      <Dialog.Portal keepMounted>
        <Dialog.Backdrop className={styles.barrier} />
        <Dialog.Viewport className={styles.place}>
          <Dialog.Popup {...focus} className={styles.dialog} aria-label={name}>
            {children}
          </Dialog.Popup>
        </Dialog.Viewport>
      </Dialog.Portal>
    </Dialog.Root>
  )
}

function SheetFrame({ name, children, ...root }: RootProps) {
  const focus = useFocusPlaces()
  return (
    <Drawer.Root {...root}>
      <Drawer.Portal keepMounted>
        <Drawer.Backdrop className={styles.barrier} />
        <Drawer.Viewport className={styles.foot}>
          <Drawer.Popup {...focus} className={styles.sheet} aria-label={name}>
            <div className={styles.handle} />
            <Drawer.Content className={styles.content}>{children}</Drawer.Content>
          </Drawer.Popup>
        </Drawer.Viewport>
      </Drawer.Portal>
    </Drawer.Root>
  )
}

/** The whole screen for what has a shape of its own. Only the shape itself takes taps. */
function ScreenFrame({ name, children, ...root }: RootProps) {
  const focus = useFocusPlaces()
  return (
    <Dialog.Root {...root}>
      <Dialog.Portal keepMounted>
        <Dialog.Backdrop className={styles.barrier} />
        <Dialog.Popup {...focus} className={styles.screen} aria-label={name}>
          {children}
        </Dialog.Popup>
      </Dialog.Portal>
    </Dialog.Root>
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
