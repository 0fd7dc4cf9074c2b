import { BehaviorSubject } from 'rxjs'
import { expect, it, vi } from 'vitest'
import type { StatusEventsByDeviceId } from '../../../domain/devices/status_events/bread_crumb_provider'
import type { ChangedEvent } from '../../../models/camera/device_status_changes'
import { waitForPendingPromises } from '../../../testing/wait_for_pending_promises'
import { CameraSdIssueController } from './camera_sd_issue_controller'
import type { SdCardIssue } from './sd_issue_dialogs'

/** The code of the dialogs is loaded on demand, which can fail. */
const code = vi.hoisted(() => ({ isMissing: false, loads: 0 }))
vi.mock('./sd_issue_dialogs', () => ({
  FormatSdDialog: () => null,
  get SdIssueDialog() {
    code.loads++
    if (code.isMissing) throw new TypeError('Failed to fetch dynamically imported module')
    return () => null
  },
}))

const report = (events: Readonly<Record<string, readonly ChangedEvent[]>>): StatusEventsByDeviceId =>
  new Map(Object.entries(events))

function open(reported: StatusEventsByDeviceId, cameras: Readonly<Record<string, object>> = {}) {
  const events = new BehaviorSubject(reported)
  const closes: (() => void)[] = []
  const dialog = vi.fn((_: unknown, _issue: SdCardIssue) => new Promise<void>(resolve => closes.push(resolve)))
  const devices = { cameras: { find: (id: string) => ({ id, isForeign: false, isPlanKnown: false, ...cameras[id] }) } }
  const controller = new CameraSdIssueController({
    statusEvents: { eventsByDevice: events },
    devices,
    cameras: { refreshItem: vi.fn() },
    cloud: { send: vi.fn() },
    feedback: { dialog },
    touchMonitor: { whenIdle: async () => true },
  } as never)
  const shownDialogs = () => dialog.mock.calls.map(([, { camera, isMounted }]) => [camera.id, isMounted])
  return { controller, events, closes, shownDialogs }
}

it('shows a dialog for one camera after the other, and again only after a new problem', async () => {
  const reported = report({ a: ['sdCardNotMounted'], b: ['lowBattery'], c: ['sdCardNotWritable'] })
  const { controller, events, closes, shownDialogs } = open(reported)
  const end = controller.start()
  await vi.waitFor(() => expect(shownDialogs()).toEqual([['a', false]]))
  // Receiving the same events again while the dialog is open doesn't open another one.
  events.next(new Map(reported))
  closes[0]?.()
  await vi.waitFor(() =>
    expect(shownDialogs()).toEqual([
      ['a', false],
      ['c', true],
    ]),
  )
  closes[1]?.()
  // First the server still reports the problem, then it's solved. Neither opens a dialog.
  events.next(report({ a: ['sdCardNotMounted'] }))
  events.next(report({}))
  await waitForPendingPromises()
  expect(shownDialogs()).toHaveLength(2)
  events.next(report({ a: ['sdCurrupt'] }))
  await vi.waitFor(() => expect(shownDialogs()).toHaveLength(3))
  end()
  events.next(report({ c: ['sdCardNotWritable'] }))
  closes[2]?.()
  await waitForPendingPromises()
  expect(shownDialogs()).toHaveLength(3)
})

it('asks nobody to erase a storage that they may only look at, or whose camera is paused', async () => {
  const reported = report({ shared: ['sdCardNotWritable'], paused: ['sdCardNotMounted'] })
  const paused = { isPlanKnown: true, hasSubscription: false }
  const { controller } = open(reported, { shared: { isForeign: true, myAccessRights: 'viewOnly' }, paused })
  expect(await controller.findCurrentIssues()).toBeUndefined()
  const friend = open(reported, { shared: { isForeign: true, myAccessRights: 'fullRights' }, paused })
  void (await friend.controller.findCurrentIssues())?.()
  await vi.waitFor(() => expect(friend.shownDialogs()).toEqual([['shared', true]]))
})

it('shows the dialog at the next update if its code couldn’t be loaded', async () => {
  const reported = report({ a: ['sdCardNotWritable'] })
  const { controller, events, shownDialogs } = open(reported)
  Object.assign(code, { isMissing: true, loads: 0 })
  controller.start()
  await vi.waitFor(() => expect(code.loads).toBe(1))
  code.isMissing = false
  events.next(new Map(reported))
  await vi.waitFor(() => expect(shownDialogs()).toEqual([['a', true]]))
})
