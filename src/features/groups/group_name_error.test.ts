import { expect, it } from 'vitest'
import { getCameraGroupNameError } from './group_name_error'

const elk = { id: 1, name: 'Elk', devices: [] }

it.each([
  [' Elk ', undefined, 'taken'],
  [' Elk ', elk, undefined],
  ['elk', undefined, undefined],
  [' E ', undefined, 'short'],
  ['', elk, 'short'],
])('checks the name %j for the group %j: %s', (name, own, fault) =>
  expect(getCameraGroupNameError(name, [elk], own)).toBe(fault),
)
