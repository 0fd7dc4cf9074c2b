import { expect, it, vi } from 'vitest'
import {
  getMultiValueFilterAnalyticsProperties,
  getRangeFilterAnalyticsProperties,
  getTagFilterAnalyticsProperties,
  trackFilterRowInteraction,
} from './filter_analytics'

const tendencies = { type: 'PressureTendency', onMap: 'Pressure', all: ['rising', 'falling'] }
const rising = getMultiValueFilterAnalyticsProperties(tendencies, ['rising'])
const warm = getRangeFilterAnalyticsProperties('temperature', 20, 50.5, '°F')

it.each([
  [['gallery', 'camera', ''], {}, 'Gallery_Device Filter', {}],
  [['tracker', 'camera', 'Save'], { chosen: ['a'] }, 'Map Filter_Device_Save', { 'Selected Devices': ['a'] }],
  [['cameraMap', 'date', 'save'], {}, undefined, {}],
  [
    ['gallery', 'tagsPage', 'Save'],
    getTagFilterAnalyticsProperties(['Deer']),
    'Gallery_Filters_Tags_Save',
    { 'Selected Tags': ['Deer'] },
  ],
  [
    ['cameraMap', 'tagsPage', 'Save'],
    getTagFilterAnalyticsProperties([]),
    'Heat Map_Filters_Tags_Selection_Save',
    { 'Tags Selected': 'All' },
  ],
  [
    ['gallery', 'pressureTendencies', 'Cancel'],
    rising,
    'Gallery Filters - Rising & Falling_Cancel',
    { 'Rising & Falling Selected': { 'PressureTendency.rising': true, 'PressureTendency.falling': false } },
  ],
  [['cameraMap', 'pressureTendencies', 'Save'], rising, 'Heat Map_Filters_Pressure_Save', { Pressure: '[rising]' }],
  [
    ['gallery', 'temperature', 'Save'],
    warm,
    'Gallery Filters - Temperature_Save',
    { 'Temperature Selected': '20.0 - 50.5' },
  ],
  [
    ['cameraMap', 'temperature', 'Save'],
    warm,
    'Heat Map_Filters_Temperature_Save',
    { 'Min Temperature': '20.0 °F', 'Max Temperature': '50.5 °F' },
  ],
] as const)('reports %j', ([source, row, step], selection, event, properties) => {
  const track = vi.fn()
  trackFilterRowInteraction({ track }, source, row, step, selection)
  expect(track.mock.calls).toEqual(event ? [[event, properties]] : [])
})
