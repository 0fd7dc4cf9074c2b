/*
 * Builds a menu sheet from the shared table of views and marks the entry whose mode equals the
 * argument. A tap closes the sheet with that mode as its result; nothing is stored here, so the
 * opener has to apply the choice.
 */
import type { DialogProps } from '../../../kernel/feedback'
import type { CamerasViewMode } from '../../../models/display_options'
import { SheetMenu, SheetMenuItem } from '../../../widgets/frames/sheet_menu'
import { camerasTexts as texts } from '../cameras_texts'
import { cameraListViewModes } from './view_modes'

/** Lets the user choose a view for the list. */
export default function CamerasViewModeSheet({ argument, close }: DialogProps<CamerasViewMode, CamerasViewMode>) {
  return (
    <SheetMenu label={texts.viewMode}>
      {cameraListViewModes.map(({ mode, icon }) => (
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
