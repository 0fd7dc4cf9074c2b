import { Dialog } from '@base-ui/react/dialog'
import { Drawer } from '@base-ui/react/drawer'
import { type ReactNode, Suspense, useEffect, useEffectEvent, useRef, useState } from 'react'
import { commonTexts } from '../../kernel/common_texts'
import { ErrorBoundary } from '../../kernel/error_boundary'
import { type DialogOrSheet, Feedback } from '../../kernel/feedback'
import { PageContextProvider, useDependency, useRouter } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { DialogAccessibleNameSetterContext } from '../frames/dialog_accessible_name'
import { DialogTextButton, PlainDialog } from '../frames/dialog_frames'
import styles from './open_dialogs_and_sheets.module.css'

/**
 * Renders the open dialogs and sheets, each in the dependency injection scope of the page that opened it. While another
 * page covers that page, its dialogs are hidden but keep their state.
 */
export default function OpenDialogsAndSheets() {
  const overlays = useObservableValue(useDependency(Feedback).overlays)
  const topPage = useObservableValue(useRouter().pages).at(-1)
  const [drawn, setDrawn] = useState(overlays)
  // A closed dialog is rendered until its closing animation has ended.
  const missing = overlays.filter(overlay => !drawn.includes(overlay))
  if (missing.length > 0) setDrawn([...drawn, ...missing])
  return drawn.map(overlay => (
    <PageContextProvider key={overlay.id} page={overlay.page}>
      <OverlayFrame
        overlay={overlay}
        isOver={!overlays.includes(overlay)}
        isCovered={overlay.page !== undefined && overlay.page !== topPage}
        onGone={() => setDrawn(current => current.filter(other => other !== overlay))}
      />
    </PageContextProvider>
  ))
}

interface OverlayFrameProps {
  readonly overlay: DialogOrSheet
  readonly isOver: boolean
  readonly isCovered: boolean
  readonly onGone: () => void
}

function OverlayFrame({ overlay, isOver, isCovered, onGone }: OverlayFrameProps) {
  const { kind, frame, isClosable, closesOnOutsideTap, Content, argument, close } = overlay
  const Frame = kind === 'dialog' ? DialogFrame : frame === 'own' ? ScreenFrame : SheetFrame
  const [name, setName] = useState<string>()
  const [hasDisappeared, setHasDisappeared] = useState(false)
  const onDisappeared = useEffectEvent(onGone)
  useEffect(() => {
    if (isOver && hasDisappeared) onDisappeared()
  }, [isOver, hasDisappeared])
  return (
    <Frame
      open={!isOver && !isCovered}
      onOpenChange={willOpen => !willOpen && isClosable && close()}
      onOpenChangeComplete={hasOpened => setHasDisappeared(!hasOpened)}
      disablePointerDismissal={!closesOnOutsideTap}
      name={name}
    >
      <ErrorBoundary where={kind} failed={() => <BrokenDialog close={close} />}>
        <Suspense>
          <DialogAccessibleNameSetterContext value={setName}>
            <Content argument={argument} close={close} />
          </DialogAccessibleNameSetterContext>
        </Suspense>
      </ErrorBoundary>
    </Frame>
  )
}

interface DialogFrameProps {
  readonly open: boolean
  readonly onOpenChange: (willOpen: boolean) => void
  readonly onOpenChangeComplete: (hasOpened: boolean) => void
  readonly disablePointerDismissal: boolean
  /** Label for screen readers if the content has no title. */
  readonly name: string | undefined
  readonly children: ReactNode
}

/** The element on a page that led to the last dialog, even if a menu or another dialog opened in between. */
let lastOpener: HTMLElement | undefined

function rememberOpener(): HTMLElement | undefined {
  const { activeElement: focused, body } = document
  // The menu item disappears with its menu, so the menu's button gets the focus back.
  const button = document.getElementById(focused?.closest('[role="menu"]')?.getAttribute('aria-labelledby') ?? '')
  const opener = button ?? (focused instanceof HTMLElement ? focused : undefined)
  // Some browsers don't focus a tapped button. Then nothing has the focus, so it's unknown what has opened the
  // dialog.
  if (opener === body) lastOpener = undefined
  else if (opener?.closest('#app')) lastOpener = opener
  return lastOpener
}

/**
 * Controls the focus of a dialog. When the dialog opens, it gets the focus itself: focusing its first control could
 * scroll the beginning of a long text out of view. But a field with `autoFocus` keeps the focus. When the dialog
 * closes, the focus returns to the element that opened it, unless the focus is already elsewhere.
 */
function useDialogFocus() {
  const popup = useRef<HTMLDivElement>(null)
  const [opener] = useState(rememberOpener)
  const isFree = () => [null, document.body].includes(document.activeElement as HTMLElement | null)
  const hasFocus = () => popup.current?.contains(document.activeElement) === true
  return {
    ref: popup,
    initialFocus: () => !hasFocus() && popup.current,
    finalFocus: () => (isFree() || hasFocus()) && (opener?.isConnected ? opener : true),
  }
}

function DialogFrame({ name, children, ...root }: DialogFrameProps) {
  const focus = useDialogFocus()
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

function SheetFrame({ name, children, ...root }: DialogFrameProps) {
  const focus = useDialogFocus()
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

/**
 * Transparent frame that covers the whole screen, for sheets that draw their own background and border. Only the sheet
 * itself takes taps.
 */
function ScreenFrame({ name, children, ...root }: DialogFrameProps) {
  const focus = useDialogFocus()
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

/** Replaces a dialog that has failed to render, or whose code couldn't be loaded. */
function BrokenDialog({ close }: { close: () => void }) {
  return (
    <PlainDialog
      title={commonTexts.somethingWentWrongError}
      actions={<DialogTextButton label={commonTexts.actionClose} onPressed={close} />}
    />
  )
}
