import { createContext, useContext, useEffect } from 'react'

export const DialogNameContext = createContext<(name: string) => void>(() => {})

/** Labels the surrounding dialog or sheet for screen readers, if it has no visible title. */
export function useDialogName(name: string): void {
  const setName = useContext(DialogNameContext)
  useEffect(() => setName(name), [setName, name])
}
