import { BehaviorSubject } from 'rxjs'
import { expect, it, vi } from 'vitest'
import type { EventsByDevice } from '../../../domain/devices/bread_crumb_provider'
import type { ChangedEvent } from '../../../models/camera/changed_event'
import { settled } from '../../../testing/settled'
import { CameraSdIssueController } from './camera_sd_issue_controller'
import type { SdIssue } from './sd_issue_dialogs'

/** The code of the dialogs comes over the line as well. */
const code = vi.hoisted(() => ({ isMissing: false, asked: 0 }))
vi.mock('./sd_issue_dialogs', () => ({
  FormatSdDialog: () => null,
  get SdIssueDialog() {
    code.asked++
    if (code.isMissing) throw new TypeError('Failed to fetch dynamically imported module')
    return () => null
  },
}))

const report = (events: Readonly<Record<string, readonly ChangedEvent[]>>): EventsByDevice =>
  new Map(Object.entries(events))

function open(reported: EventsByDevice) {
  const events = new BehaviorSubject(reported)
  const closes: (() => void)[] = []
  const dialog = vi.fn((_: unknown, _issue: SdIssue) => new Promise<void>(resolve => closes.push(resolve)))
  const local = { cameras: { find: (id: string) => ({ id }) } }
  const controller = new CameraSdIssueController(
    { eventsByDevice: events },
    local as never,
    { refreshItem: vi.fn() },
    { send: vi.fn() },
    { dialog } as never,
    { next: async () => true },
  )
  const told = () => dialog.mock.calls.map(([, { camera, isMounted }]) => [camera.id, isMounted])
  return { controller, events, closes, told }
}

it('tells of one camera after the other, and again only when the cloud reports it anew', async () => {
  const reported = report({ a: ['sdCardNotMounted'], b: ['lowBattery'], c: ['sdCardNotWritable'] })
  const { controller, events, closes, told } = open(reported)
  const end = controller.start()
  await vi.waitFor(() => expect(told()).toEqual([['a', false]]))
  // The same report once more, while the dialog is open.
  events.next(new Map(reported))
  closes[0]?.()
  await vi.waitFor(() =>
    expect(told()).toEqual([
      ['a', false],
      ['c', true],
    ]),
  )
  closes[1]?.()
  // Still the same, then well for a while, then not again.
  events.next(report({ a: ['sdCardNotMounted'] }))
  events.next(report({}))
  await settled()
  expect(told()).toHaveLength(2)
  events.next(report({ a: ['sdCurrupt'] }))
  await vi.waitFor(() => expect(told()).toHaveLength(3))
  end()
  events.next(report({ c: ['sdCardNotWritable'] }))
  closes[2]?.()
  await settled()
  expect(told()).toHaveLength(3)
})

it('tells it with the next report when the line was too thin for the dialog', async () => {
  const reported = report({ a: ['sdCardNotWritable'] })
  const { controller, events, told } = open(reported)
  Object.assign(code, { isMissing: true, asked: 0 })
  controller.start()
  await vi.waitFor(() => expect(code.asked).toBe(1))
  code.isMissing = false
  events.next(new Map(reported))
  await vi.waitFor(() => expect(told()).toEqual([['a', true]]))
})
