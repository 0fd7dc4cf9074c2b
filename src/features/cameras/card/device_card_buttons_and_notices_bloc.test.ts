import { BehaviorSubject } from 'rxjs'
import { expect, it } from 'vitest'
import type { DeviceCardButtonOrNotice } from '../../../domain/home/device_card_button_or_notice'
import { AppCameraModel } from '../../../models/camera/app_camera_model'
import { DeviceCardButtonsAndNoticesBloc } from './device_card_buttons_and_notices_bloc'

const Content = () => null

it('collects the additions of all features for a card', () => {
  const replaced = new BehaviorSubject<readonly string[]>([])
  const additions: readonly DeviceCardButtonOrNotice[] = [
    {
      place: 'above',
      key: 'replacement',
      isShown: ({ id }) => replaced.value.includes(id),
      changes: () => replaced,
      heightRem: 3,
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
  const shown = () => {
    const { above, below, button, actions } = bloc.of(camera, { events: ['newFW'], view: 'list', isOpen: false })
    return [[...above, ...below, ...actions].map(({ key }) => key), button?.key]
  }
  expect(shown()).toEqual([['feed', 'remove'], 'activate'])
  const { value } = bloc.version
  replaced.next(['a'])
  expect(bloc.version.value).toBeGreaterThan(value)
  expect(shown()).toEqual([['replacement', 'feed', 'remove'], 'activate'])
  bloc.dispose()
})
