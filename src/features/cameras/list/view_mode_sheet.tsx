/*
 * Turns the entries of the view table into a sheet menu, in the table's order, with the current
 * mode passed in as the argument. Tapping an entry only closes the sheet with its mode, so acting
 * on it is up to the caller.
 */
import type { DialogProps } from '../../../kernel/feedback'
import type { CamerasViewMode } from '../../../models/display_options'
import { SheetMenu, SheetMenuItem } from '../../../widgets/frames/sheet_menu'
import { camerasTexts as texts } from '../cameras_texts'
import { viewModes } from './view_modes'

/** Lets the user choose a view for the list. */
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
