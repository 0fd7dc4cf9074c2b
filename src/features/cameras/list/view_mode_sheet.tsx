import { Check } from 'lucide-react'
import type { DialogProps } from '../../../kernel/feedback'
import type { CamerasViewMode } from '../../../models/view_choices'
import text from '../../../theme/text.module.css'
import { SheetMenu } from '../../../widgets/frames/sheet_menu'
import { Icon } from '../../../widgets/icons/icon'
import { camerasTexts as texts } from '../cameras_texts'
import styles from './view_mode_sheet.module.css'
import { viewModes } from './view_modes'

/** Asks how the user wants to see the list. */
export default function ViewModeSheet({ argument, close }: DialogProps<CamerasViewMode, CamerasViewMode>) {
  return (
    <SheetMenu className={styles.modes} label={texts.viewMode}>
      {viewModes.map(({ mode, icon }) => (
        <button
          key={mode}
          type="button"
          className={`${styles.mode} ${text.bodyLarge}`}
          role="menuitemradio"
          aria-checked={mode === argument}
          onClick={() => close(mode)}
        >
          <Icon of={icon} />
          <span>{texts.camerasViewType[mode]}</span>
          {mode === argument && <Icon of={Check} />}
        </button>
      ))}
    </SheetMenu>
  )
}
