import type { ComponentPropsWithRef } from 'react'
import marks from './selection_controls.module.css'

interface SwitchProps extends Omit<ComponentPropsWithRef<'input'>, 'checked' | 'onChange'> {
  readonly isOn: boolean
  readonly onChange: (isOn: boolean) => void
}

/** Switch that takes effect immediately, unlike a check box. Needs a label around it, or an `aria-label`. */
export function Switch({ isOn, onChange, ...rest }: SwitchProps) {
  return (
    <input
      {...rest}
      type="checkbox"
      role="switch"
      className={marks.switch}
      checked={isOn}
      aria-checked={isOn}
      onChange={() => onChange(!isOn)}
    />
  )
}
