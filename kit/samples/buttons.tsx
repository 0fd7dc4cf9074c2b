import { Camera, Heart, Trash2 } from 'lucide-react'
import { DotWidget } from '../../src/widgets/icons/dot_widget'
import { Icon } from '../../src/widgets/icons/icon'
import { Button, IconButton } from '../../src/widgets/touch/button'
import { State } from '../state'

export const title = 'Buttons'

export default function Buttons() {
  return (
    <>
      <State name="filled, only one on a page">
        <Button look="filled">Log in</Button>
        <Button look="filled" disabled>
          Log in
        </Button>
        <Button look="filled" isWorking>
          Log in
        </Button>
      </State>
      <State name="outlined, text, for deleting">
        <Button look="outlined" icon={Camera}>
          Take photo
        </Button>
        <Button>Try the demo</Button>
        <Button tone="danger" icon={Trash2}>
          Delete
        </Button>
      </State>
      <State name="icons only">
        <div>
          <IconButton icon={Heart} aria-label="Favourite" />
          <IconButton icon={Heart} isFilled aria-label="Favourite" />
          <IconButton icon={Heart} disabled aria-label="Favourite" />
          <DotWidget isShown label="something new">
            <Icon of={Heart} />
          </DotWidget>
        </div>
      </State>
    </>
  )
}
