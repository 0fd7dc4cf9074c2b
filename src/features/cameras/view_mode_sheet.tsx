import { mdiCheck } from '@mdi/js'
import ListItemButton from '@mui/material/ListItemButton'
import ListItemIcon from '@mui/material/ListItemIcon'
import ListItemText from '@mui/material/ListItemText'
import MenuList from '@mui/material/MenuList'
import type { DialogProps } from '../../kernel/feedback'
import type { CamerasViewMode } from '../../storage/view_storage_use_case'
import { Icon } from '../../widgets/icon'
import { camerasTexts as texts } from './cameras_texts'
import { viewModes } from './view_modes'

/** Asks how the user wants to see the list. */
export default function ViewModeSheet({ argument, close }: DialogProps<CamerasViewMode, CamerasViewMode>) {
  return (
    <MenuList aria-label={texts.viewMode} sx={{ paddingBlock: 2 }}>
      {viewModes.map(({ mode, icon }) => (
        <ListItemButton
          key={mode}
          role="menuitemradio"
          aria-checked={mode === argument}
          selected={mode === argument}
          onClick={() => close(mode)}
        >
          <ListItemIcon>
            <Icon path={icon} />
          </ListItemIcon>
          <ListItemText primary={texts.camerasViewType[mode]} />
          {mode === argument && <Icon path={mdiCheck} />}
        </ListItemButton>
      ))}
    </MenuList>
  )
}
