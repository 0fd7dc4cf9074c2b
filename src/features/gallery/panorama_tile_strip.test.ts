import { expect, test } from 'vitest'
import { getSlideshowPhotoOffset } from './panorama_tile_strip'

test('the visible part is always next to the previous and the following one', () => {
  for (const length of [4, 6]) {
    for (let step = 0; step < 20; step++) {
      const places = Array.from({ length }, (_, index) => getSlideshowPhotoOffset(index, step, length))
      for (const near of [step - 1, step, step + 1]) expect(places[(near + length) % length]).toBe(near)
    }
  }
})
