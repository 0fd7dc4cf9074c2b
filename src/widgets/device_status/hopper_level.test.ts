import { expect, it } from 'vitest'
import { getHopperIconAndText } from './hopper_level'

it.each([
  [0, '5%'],
  [5, '5%'],
  [6, '10%'],
  [60, '60%'],
  [81, '100%'],
  [undefined, undefined],
])('shows a feed level of %s as %s', (level, text) => expect(getHopperIconAndText(level)?.value).toBe(text))
