import Menu from '@mui/material/Menu'
import { type ReactNode, useCallback, useState } from 'react'
import { useBackHandler } from '../kernel/page_context'

interface BlurredMenuProps {
  /** Draws what the menu hangs on; a tap there opens it. */
  readonly anchor: (open: (event: { currentTarget: Element }) => void) => ReactNode
  /** The entries, as `MenuItem`s. */
  readonly children: (close: () => void) => ReactNode
}

const panel = {
  borderRadius: '0 28px 28px 28px',
  backgroundColor: 'rgb(128 128 128 / 30%)',
  backgroundImage: 'none',
  backdropFilter: 'blur(25px)',
}

/** A frosted menu over the dimmed screen. */
export function BlurredMenu({ anchor, children }: BlurredMenuProps) {
  const [place, setPlace] = useState<Element>()
  const close = useCallback(() => setPlace(undefined), [])
  useBackHandler(place !== undefined, close)
  return (
    <>
      {anchor(event => setPlace(event.currentTarget))}
      <Menu
        open={place !== undefined}
        anchorEl={place ?? null}
        onClose={close}
        slotProps={{ backdrop: { sx: { backgroundColor: 'rgb(0 0 0 / 50%)' } }, paper: { sx: panel } }}
      >
        {children(close)}
      </Menu>
    </>
  )
}
