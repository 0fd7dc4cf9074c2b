/*
 * Shows dialogs, menus, glass buttons and swipeable rows so that each can be tried by hand.
 * Openers asks Feedback to show a dialog component along with the argument it needs, and the
 * dialog gets back a close callback that every one of its answers calls. The only state is the
 * last action on a row, which the heading above the rows repeats. The default export wraps Openers
 * in KitScope, so the dependency lookup runs beneath that scope.
 */
import { Check, Ellipsis, Mail, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { type DialogProps, Feedback } from '../../src/kernel/feedback'
import { useDependency } from '../../src/kernel/page_context'
import { DialogTextButton, FrostedGlassDialog, PlainDialog } from '../../src/widgets/frames/dialog_frames'
import { Menu, MenuItem, MenuTitle } from '../../src/widgets/frames/menu'
import { Icon } from '../../src/widgets/icons/icon'
import { LinkRow } from '../../src/widgets/setting_rows/link_row'
import { Button, IconButton } from '../../src/widgets/touch/button'
import { GlassButton } from '../../src/widgets/touch/glass_button'
import { SwipeToActionRow } from '../../src/widgets/touch/swipe_row'
import { KitScope } from '../kit_scope'
import { Bleed, State } from '../state'

export const title = 'Dialogs, menus, glass'

/**
 * Both answers receive the same callback, so they end the dialog alike and nobody is logged out.
 * It takes no argument, which is why its opener passes undefined.
 */
function Plain({ close }: DialogProps) {
  return (
    <PlainDialog
      title="Log out?"
      actions={
        <>
          <DialogTextButton label="Cancel" onPressed={close} />
          <DialogTextButton label="Log out" onPressed={close} />
        </>
      }
    >
      Your cameras keep working, and your photos stay in your account.
    </PlainDialog>
  )
}

/**
 * The argument is the number of answers to offer, which lets one component serve both frosted
 * samples.
 */
function Glass({ argument, close }: DialogProps<number>) {
  // Counts from the front of the list: 1 leaves only "Keep it suspended", 2 leaves both, and a
  // larger number still gives two. The labels double as React keys below, so they have to differ.
  const labels = ['Keep it suspended', 'Wake it up'].slice(0, argument)
  return (
    <FrostedGlassDialog
      picture={<Icon of={Check} size={48} />}
      title="Your camera is ready"
      actions={labels.map(label => <DialogTextButton key={label} label={label} onPressed={close} />)}
    >
      It sends its first photo within ten minutes.
    </FrostedGlassDialog>
  )
}

function Openers() {
  const feedback = useDependency(Feedback)
  // Written by swipes in either direction and by opening a row, for both rows alike. The heading
  // therefore tells which action came last, but not on which row.
  const [lastAction, setLastAction] = useState('')
  return (
    <>
      <State name="dialogs">
        <Button look="outlined" onClick={() => void feedback.dialog(Plain, undefined)}>
          Question
        </Button>
        <Button look="outlined" onClick={() => void feedback.dialog(Glass, 1)}>
          Frosted
        </Button>
        <Button look="outlined" onClick={() => void feedback.dialog(Glass, 2)}>
          Frosted with two answers
        </Button>
      </State>
      <State name="menus">
        <div>
          {(['plain', 'glass'] as const).map(look => (
            <Menu key={look} look={look} button={<IconButton icon={Ellipsis} aria-label={`Menu, ${look}`} />}>
              <MenuTitle label="Show deer of" />
              <MenuItem label="Creek" second="3 miles away" isChosen />
              <MenuItem label="Ridge" isChosen={false} />
              <MenuItem label="All of them" />
            </Menu>
          ))}
        </div>
      </State>
      <State name="buttons on photos and maps">
        <div
          style={{
            display: 'grid',
            gap: 8,
            padding: 16,
            background: 'repeating-linear-gradient(45deg, #35402f 0 20px, #6a5a3c 20px 40px)',
          }}
        >
          {(['outline', 'frosted', 'tinted'] as const).map(look => (
            <div key={look} style={{ display: 'flex', gap: 8, flexWrap: 'wrap' }}>
              <GlassButton look={look} label="Add" icon={Check} onTap={() => {}} />
              <GlassButton look={look} label="Off" />
            </div>
          ))}
        </div>
      </State>
      <State name={`swiped: ${lastAction}`}>
        <Bleed>
          <SwipeToActionRow
            toEnd={{ color: 'var(--swipe-green)', content: <Icon of={Mail} />, onSwipe: () => setLastAction('read') }}
            toStart={{
              color: 'var(--on-error)',
              content: <Icon of={Trash2} />,
              // Only notes the word. The rows are fixed markup rather than a list in state, so a
              // swipe to delete takes nothing away here.
              onSwipe: () => setLastAction('delete'),
            }}
          >
            <LinkRow name="10 minutes ago" value="Your battery is low" onOpen={() => setLastAction('opened')} />
          </SwipeToActionRow>
          <SwipeToActionRow
            toStart={{
              color: 'var(--on-error)',
              content: <Icon of={Trash2} />,
              // This row passes no toEnd, so it shows the variant with an action on one side only.
              onSwipe: () => setLastAction('delete'),
            }}
          >
            <LinkRow name="Yesterday" value="Read already" onOpen={() => setLastAction('opened')} />
          </SwipeToActionRow>
        </Bleed>
      </State>
    </>
  )
}

/**
 * The hooks live in Openers because a component can't read a context that it provides in its own
 * output; they have to run in a child of KitScope.
 */
export default function Dialogs() {
  return (
    <KitScope>
      <Openers />
    </KitScope>
  )
}
