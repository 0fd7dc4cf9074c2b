import { useState } from 'react'
import { Switch } from '../../../widgets/fields/switch'
import { Ring } from '../../../widgets/touch/ring'
import styles from './waiting_switch.module.css'

interface SwitchProps {
  readonly isOn: boolean
  readonly label: string
  /** Until it ends the switch stands as the user has put it. */
  readonly onChange: (isOn: boolean) => Promise<unknown>
}

/** A switch on a card, with a ring in its thumb until the cloud has taken the change. */
export function WaitingSwitch({ isOn, label, onChange }: SwitchProps) {
  const [wanted, setWanted] = useState<boolean>()
  const turn = async (willBeOn: boolean) => {
    if (wanted !== undefined) return
    setWanted(willBeOn)
    await onChange(willBeOn)
    setWanted(undefined)
  }
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch names itself; the label is only the room around it
    <label className={styles.switch} data-on={wanted ?? isOn}>
      <Switch
        isOn={wanted ?? isOn}
        aria-label={label}
        aria-busy={wanted !== undefined || undefined}
        onChange={willBeOn => void turn(willBeOn)}
      />
      {wanted !== undefined && <Ring />}
    </label>
  )
}
