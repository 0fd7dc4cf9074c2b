import { BehaviorSubject } from 'rxjs'
import { expect, test, vi } from 'vitest'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { Feedback } from '../../kernel/feedback'
import { Router } from '../../kernel/router'
import { DependencyScope } from '../../kernel/scope'
import { deepLinkHandlers } from './deep_link_handlers'
import { deviceActivationRoute, simCardChoiceRoute } from './onboarding_routes'
import { CheckImeiUseCase } from './scan/check_imei_use_case'

const listed = { isDualSim: true, carrier: 'att', simState: 'activated' }

test.each([
  ['a device with one SIM card', 'single', undefined, deviceActivationRoute, {}],
  ['a device with two SIM cards', 'dual', undefined, simCardChoiceRoute, {}],
  ['a device whose SIM card works', 'dual', listed, deviceActivationRoute, {}],
  [
    'a device whose SIM card failed',
    'dual',
    { ...listed, simState: 'activationFailed' },
    simCardChoiceRoute,
    { currentCarrier: 'att' },
  ],
])(
  'the link on %s opens the first page that it needs',
  async (_, activationType, listedDevice, expectedRoute, expectedArgs) => {
    const [push, dialog] = [vi.fn(), vi.fn(async () => false)]
    const home = new DependencyScope('home', undefined, 'home')
      .bind(Router, () => ({ paths: ['/home'], push }) as never)
      .bind(
        Feedback,
        () => ({ overlays: new BehaviorSubject([]), whileLoading: (work: unknown) => work, dialog }) as never,
      )
      .bind(LocalCamerasUseCase, () => ({ cameras: { find: () => listedDevice } }) as never)
      .bind(CheckImeiUseCase, () => ({ check: async (imei: string) => ({ imei, activationType }) }) as never)
    const [link] = deepLinkHandlers
    const imei = link?.find(new URL('https://app.brackenly.example/onboarding?model=301&imei=86'))
    expect(imei).toBe('86')
    // A link from outside must not add a device without the user's consent.
    await link?.open(key => home.get(key), imei, 'outside')
    expect(push).not.toHaveBeenCalled()
    dialog.mockResolvedValue(true)
    await link?.open(key => home.get(key), imei, 'outside')
    expect(push).toHaveBeenCalledWith(expectedRoute, { activation: { imei: '86', activationType }, ...expectedArgs })
    home.dispose()
  },
)
