import { expect, it, vi } from 'vitest'
import { addTouchDragListener } from './touch_drag_listener'

const list = new EventTarget()
const touch = (type: string, ...fingers: readonly (readonly [number, number])[]) => {
  const touches = fingers.map(([clientX, clientY]) => ({ clientX, clientY }))
  list.dispatchEvent(Object.assign(new Event(type), { touches }))
}

it('reports drags of one finger in the right direction, and whether they were completed', () => {
  const [onMove, onEnd] = [vi.fn(), vi.fn()]
  const stop = addTouchDragListener(list, { isMeant: (x, y) => y > Math.abs(x), onMove, onEnd })

  touch('touchstart', [10, 10])
  touch('touchmove', [10, 15])
  touch('touchend')
  touch('touchstart', [10, 10])
  touch('touchmove', [40, 10])
  touch('touchmove', [40, 90])
  touch('touchend')
  expect([onMove, onEnd].flatMap(callback => callback.mock.calls)).toEqual([])

  touch('touchstart', [10, 10])
  touch('touchmove', [12, 60])
  touch('touchend')
  expect(onMove).toHaveBeenLastCalledWith(2, 50)
  expect(onEnd).toHaveBeenLastCalledWith(true)

  touch('touchstart', [10, 10])
  touch('touchmove', [10, 60])
  touch('touchstart', [10, 60], [80, 60])
  touch('touchend', [10, 60])
  expect(onEnd).toHaveBeenLastCalledWith(false)

  stop()
  onMove.mockClear()
  touch('touchstart', [10, 10])
  touch('touchmove', [10, 60])
  expect(onMove).not.toHaveBeenCalled()
})
