import { BehaviorSubject } from 'rxjs'
import { expect, it } from 'vitest'
import type { DeviceCardButtonOrNotice } from '../../../domain/home/device_card_button_or_notice'
import { AppCameraModel } from '../../../models/camera/app_camera_model'
import { DeviceCardButtonsAndNoticesBloc } from './device_card_buttons_and_notices_bloc'
import { getDeviceCardButtonsAndNoticesHeightPx } from './device_card_buttons_and_notices_widget'

const Content = () => null

it('collects the additions of all features for a card, and calculates their height', () => {
  const replaced = new BehaviorSubject<readonly string[]>([])
  const additions: readonly DeviceCardButtonOrNotice[] = [
    {
      place: 'above',
      key: 'replacement',
      isShown: ({ id }) => replaced.value.includes(id),
      changes: () => replaced,
      heightPx: textScale => 40 * textScale,
      Content,
    },
    { place: 'button', key: 'activate', isShown: ({ simState }) => simState !== 'activated', Content },
    { place: 'button', key: 'subscribe', isShown: () => true, Content },
    { place: 'action', key: 'remove', rank: 'last', isShown: () => true, Content },
    { place: 'action', key: 'feed', rank: 'first', isShown: (_, { events }) => events.includes('newFW'), Content },
  ]
  const bloc = new DeviceCardButtonsAndNoticesBloc(() => expect.fail('not needed'), additions)
  const device = { id: 'a', model: 608, cloudId: 1, imei: '1', name: 'a', email: '', simState: 'deactivated' }
  const camera = AppCameraModel.parse(device)
  const shown = (scale = 1) => {
    const { above, below, button, actions, tap } = bloc.of(camera, { events: ['newFW'], view: 'list', isOpen: false })
    const keys = [...above, ...below, ...actions].map(({ key }) => key)
    return [
      keys,
      button?.key,
      getDeviceCardButtonsAndNoticesHeightPx({ above, below, button, actions, tap }, scale, 358),
    ]
  }
  expect(shown()).toEqual([['feed', 'remove'], 'activate', 68])
  const { value } = bloc.version
  replaced.next(['a'])
  expect(bloc.version.value).toBeGreaterThan(value)
  expect(shown(1.5)).toEqual([['replacement', 'feed', 'remove'], 'activate', 68 + 84])
  bloc.dispose()
})
