import { Icon, type IconComponent } from '../icons/icon'
import { SettingRow } from './setting_row'

interface LinkRowProps {
  readonly name: string
  readonly value?: string | undefined
  readonly hint?: string | undefined
  readonly isProblem?: boolean
  readonly icon?: IconComponent
  readonly onOpen: () => void
  readonly testId?: string
}

/** Row that opens a page. */
export function LinkRow({ icon, ...row }: LinkRowProps) {
  return <SettingRow {...row} lead={icon && <Icon of={icon} />} />
}
