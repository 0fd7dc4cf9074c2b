import { createContext, useContext, useEffect } from 'react'

export const DialogNameContext = createContext<(name: string) => void>(() => {})

/** Names the dialog or sheet around it for screen readers, where no title on the screen does. */
export function useDialogName(name: string): void {
  const tell = useContext(DialogNameContext)
  useEffect(() => tell(name), [tell, name])
}
