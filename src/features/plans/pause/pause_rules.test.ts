import { expect, it } from 'vitest'
import { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import { getPauseStatusAndDates, getPlanPauseLengthInMonths, getPlanResumeDate } from './pause_rules'

const plan = (more: object) =>
  CameraPlanModel.parse({ cameraPlan: { status: 'Active', expirationDate: Date.UTC(2024, 7, 31), ...more } })
const pauseFor = (more: object) => {
  const pause = getPauseStatusAndDates(plan(more))
  if (!pause) throw new Error('There is nothing to pause')
  return pause
}

it('ends a pause from the last day of a month on the last day of a month', () => {
  const pause = pauseFor({})
  expect([6, 3, 1].map(months => String(getPlanResumeDate(pause, months as 6)))).toEqual([
    '2025-02-28',
    '2024-11-30',
    '2024-09-30',
  ])
})

it.each([
  [Date.UTC(2025, 1, 28), 6],
  [Date.UTC(2024, 10, 30), 3],
  [Date.UTC(2024, 11, 4), undefined],
  [undefined, 0],
])('finds the option of a planned pause until %s', (resumeOnDate, option) => {
  expect(getPlanPauseLengthInMonths(pauseFor({ status: 'ExpiringActive', resumeOnDate }))).toBe(option)
})

it('doesn’t pause a plan without an end', () => {
  expect(getPauseStatusAndDates(plan({ expirationDate: null }))).toBeUndefined()
})
