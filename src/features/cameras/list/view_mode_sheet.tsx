import type { DialogProps } from '../../../kernel/feedback'
import type { CamerasViewMode } from '../../../models/view_choices'
import { SheetMenu, SheetMenuItem } from '../../../widgets/frames/sheet_menu'
import { camerasTexts as texts } from '../cameras_texts'
import { viewModes } from './view_modes'

/** Asks how the user wants to see the list. */
export default function ViewModeSheet({ argument, close }: DialogProps<CamerasViewMode, CamerasViewMode>) {
  return (
    <SheetMenu label={texts.viewMode}>
      {viewModes.map(({ mode, icon }) => (
        <SheetMenuItem
          key={mode}
          icon={icon}
          label={texts.camerasViewType[mode]}
          isChosen={mode === argument}
          onTap={() => close(mode)}
        />
      ))}
    </SheetMenu>
  )
}
