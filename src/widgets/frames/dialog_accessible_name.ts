import { createContext, useContext, useEffect } from 'react'

export const DialogAccessibleNameSetterContext = createContext<(name: string) => void>(() => {})

/** Labels the surrounding dialog or sheet for screen readers, if it has no visible title. */
export function useDialogAccessibleName(name: string): void {
  const setName = useContext(DialogAccessibleNameSetterContext)
  useEffect(() => setName(name), [setName, name])
}
