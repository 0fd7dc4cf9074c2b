import { Share2, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { type DialogProps, Feedback } from '../../src/kernel/feedback'
import { useDependency } from '../../src/kernel/page_context'
import text from '../../src/theme/text.module.css'
import { DraggableSheetHeader } from '../../src/widgets/frames/draggable_sheet_header'
import { FlexibleBottomSheet } from '../../src/widgets/frames/flexible_bottom_sheet'
import { SheetMenu, SheetMenuItem } from '../../src/widgets/frames/sheet_menu'
import { LinkRow } from '../../src/widgets/setting_rows/link_row'
import { Button } from '../../src/widgets/touch/button'
import { KitScope } from '../kit_scope'
import { State } from '../state'

export const title = 'Sheets'

function Rows({ count }: { readonly count: number }) {
  return Array.from({ length: count }, (_, index) => `Camera ${index + 1}`).map(name => (
    <LinkRow key={name} name="3 detections" value={name} onOpen={() => {}} />
  ))
}

function OnePage({ close }: DialogProps) {
  return (
    <FlexibleBottomSheet
      label="Detections"
      header={isFullScreen => (
        <DraggableSheetHeader isFullScreen={isFullScreen}>
          <h2 className={text.titleLarge} style={{ margin: '0 16px 8px' }}>
            {isFullScreen ? 'All detections' : 'Detections'}
          </h2>
        </DraggableSheetHeader>
      )}
      pages={[{ content: () => <Rows count={30} /> }]}
      footer={() => (
        <div style={{ padding: 16, display: 'grid' }}>
          <Button look="filled" onClick={() => close()}>
            Open map
          </Button>
        </div>
      )}
      onClosed={close}
    />
  )
}

function ManyPages({ close }: DialogProps) {
  return (
    <FlexibleBottomSheet
      label="Cameras here"
      header={isFullScreen => <DraggableSheetHeader isFullScreen={isFullScreen} />}
      pages={[
        { height: 300, hasPageIndicator: true, content: isFull => <Sample name="Creek" isFull={isFull} /> },
        { height: 388, hasPageIndicator: true, content: isFull => <Sample name="Ridge" isFull={isFull} /> },
        { content: isFull => <Sample name="Meadow" isFull={isFull} /> },
      ]}
      onClosed={close}
    />
  )
}

function Sample({ name, isFull }: { readonly name: string; readonly isFull: boolean }) {
  return (
    <div>
      <h2 className={text.titleLarge} style={{ margin: '0 16px 8px' }}>
        {name}
        {isFull && ', all of it'}
      </h2>
      <Rows count={name === 'Ridge' ? 3 : 14} />
    </div>
  )
}

function Fixed({ close }: DialogProps) {
  return (
    <FlexibleBottomSheet
      label="Marker"
      header={isFullScreen => <DraggableSheetHeader isFullScreen={isFullScreen} />}
      pages={[{ height: 250, isFixed: true, content: () => <Rows count={2} /> }]}
      onClosed={close}
    />
  )
}

function FewChoices({ close }: DialogProps) {
  return (
    <SheetMenu label="Photo">
      <SheetMenuItem icon={Share2} label="Share" onTap={close} />
      <SheetMenuItem icon={Trash2} label="Delete" tone="danger" onTap={close} />
    </SheetMenu>
  )
}

function Openers() {
  const feedback = useDependency(Feedback)
  const [isBeside, setIsBeside] = useState(false)
  const own = { frame: 'own' } as const
  return (
    <>
      <State name="over the page">
        <Button look="outlined" onClick={() => void feedback.sheet(OnePage, undefined, own)}>
          One page
        </Button>
        <Button look="outlined" onClick={() => void feedback.sheet(ManyPages, undefined, own)}>
          Three pages
        </Button>
        <Button look="outlined" onClick={() => void feedback.sheet(Fixed, undefined, own)}>
          Fixed
        </Button>
        <Button look="outlined" onClick={() => void feedback.sheet(FewChoices, undefined)}>
          A few choices
        </Button>
      </State>
      <State name="part of a page, which can be used beside it">
        <div style={{ position: 'relative', height: 400, background: 'var(--panel)', overflow: 'hidden' }}>
          <Button onClick={() => setIsBeside(!isBeside)}>{isBeside ? 'Hide' : 'Show'}</Button>
          {isBeside && (
            <FlexibleBottomSheet
              label="Beside"
              header={isFullScreen => <DraggableSheetHeader isFullScreen={isFullScreen} />}
              pages={[{ initialSize: 0.5, content: () => <Rows count={8} /> }]}
              onClosed={() => setIsBeside(false)}
            />
          )}
        </div>
      </State>
    </>
  )
}

export default function Sheets() {
  return (
    <KitScope>
      <Openers />
    </KitScope>
  )
}
