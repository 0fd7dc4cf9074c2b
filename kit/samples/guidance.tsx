/*
 * Starts coach marks on demand, in one of two looks, and points them at two buttons of the same
 * page. Each mark holds a ref to its button. The look doubles as the switch: while it is undefined
 * no marks are rendered, and their end sets it back to that.
 */
import { Lightbulb } from 'lucide-react'
import { useRef, useState } from 'react'
import { CoachMarks } from '../../src/widgets/guidance/coach_marks'
import { Button, IconButton } from '../../src/widgets/touch/button'
import { KitScope } from '../kit_scope'

export const title = 'Guidance'

/** A coach mark appears when nobody has touched the page for a moment. */
export default function Guidance() {
  // Holds null until the button is mounted. The marks therefore carry the ref itself, not the
  // element; by the time a click shows them, it is filled.
  const light = useRef<HTMLButtonElement>(null)
  const word = useRef<HTMLButtonElement>(null)
  // Also the key of CoachMarks, so changing from the tour to bubbles mounts it anew instead of
  // carrying over progress.
  const [look, setLook] = useState<'tour' | 'bubble'>()
  const marks = [
    { control: light, title: 'Too dark to read?', text: 'Turn on your phone’s light.' },
    { control: word, title: 'Anything else?', text: 'Here is all that the device can do.' },
  ]
  return (
    <KitScope>
      <div style={{ display: 'flex', flexWrap: 'wrap', gap: 16, paddingBlock: 120 }}>
        <Button look="outlined" onClick={() => setLook('tour')}>
          Tour
        </Button>
        <Button look="outlined" onClick={() => setLook('bubble')}>
          Bubbles
        </Button>
        <IconButton ref={light} icon={Lightbulb} aria-label="Light" />
        <Button ref={word} look="outlined">
          More
        </Button>
      </div>
      {look && <CoachMarks key={look} look={look} marks={marks} onEnd={() => setLook(undefined)} />}
    </KitScope>
  )
}
