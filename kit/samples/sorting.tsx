import { useRef, useState } from 'react'
import { moveArrayItemBeforeIndex } from '../../src/domain/devices/device_sort_order_bloc'
import { SortableRows } from '../../src/widgets/sorting/sortable_rows'
import { KitScope } from '../kit_scope'
import { Bleed, State } from '../state'

export const title = 'Sorting'

const places = [
  'Creek Bottom',
  'North Ridge',
  'Food Plots',
  'River Tract',
  'Back Forty',
  'Gates & Buildings',
  'Feeders',
]

export default function Sorting() {
  const [items, setItems] = useState<readonly string[]>(places)
  const scroller = useRef<HTMLDivElement>(null)
  return (
    <KitScope>
      <State name="rows with a handle to drag, or to tap for a menu">
        <Bleed>
          <div ref={scroller} style={{ height: 320, overflow: 'hidden auto' }}>
            <SortableRows
              scroller={scroller}
              items={items}
              keyOf={item => item}
              nameOf={item => item}
              onMove={(from, to) => setItems(moveArrayItemBeforeIndex(items, from, to))}
            >
              {item => item}
            </SortableRows>
          </div>
        </Bleed>
      </State>
    </KitScope>
  )
}
