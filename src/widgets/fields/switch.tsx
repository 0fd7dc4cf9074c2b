import type { ComponentPropsWithRef } from 'react'
import marks from './marks.module.css'

interface SwitchProps extends Omit<ComponentPropsWithRef<'input'>, 'checked' | 'onChange'> {
  readonly isOn: boolean
  readonly onChange: (isOn: boolean) => void
}

/** Acts on the spot, unlike a check box. Stands in a label or names itself. */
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
