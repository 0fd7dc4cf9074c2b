import { BehaviorSubject } from 'rxjs'
import { expect, test, vi } from 'vitest'
import { Feedback } from '../../kernel/feedback'
import { Router } from '../../kernel/router'
import { Scope } from '../../kernel/scope'
import { appLinks } from './app_links'
import { activationRoute, simRoute } from './onboarding_routes'
import { CheckImeiUseCase } from './scan/check_imei_use_case'

test.each([
  ['dual', simRoute],
  ['single', activationRoute],
])('the link on a device with %s SIM leads to what it needs first', async (activationType, wanted) => {
  const push = vi.fn()
  const home = new Scope('home', undefined, 'home')
    .bind(Router, () => ({ paths: ['/home'], push }) as never)
    .bind(Feedback, () => ({ overlays: new BehaviorSubject([]), whileLoading: (work: unknown) => work }) as never)
    .bind(CheckImeiUseCase, () => ({ check: async (imei: string) => ({ imei, activationType }) }) as never)
  const [link] = appLinks
  const imei = link?.find(new URL('https://app.brackenly.example/onboarding?model=301&imei=86'))
  expect(imei).toBe('86')
  await link?.open(key => home.get(key), imei)
  expect(push).toHaveBeenCalledWith(wanted, { activation: { imei: '86', activationType } })
  home.dispose()
})
