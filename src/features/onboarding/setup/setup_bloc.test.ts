import { expect, test, vi } from 'vitest'
import { LocalCamerasUseCase } from '../../../domain/devices/local_cameras_use_case'
import { LiveList } from '../../../kernel/live_list'
import { Router } from '../../../kernel/router'
import { Scope } from '../../../kernel/scope'
import { AppCameraModel } from '../../../models/camera/app_camera_model'
import { DeviceOnboardingAnalyticsUseCase } from '../onboarding_analytics'
import { OnboardingWay } from '../onboarding_way'
import { SetupBloc } from './setup_bloc'

const record = { id: 'new', cloudId: 1, imei: '1', model: 301, name: 'Creek', email: '' }

test.each([
  ['a new device', {}, ['/edit_location', '/onboard/subscription']],
  ['one that was placed before', { lat: 45, lon: -90 }, ['/onboard/subscription']],
  ['one that has it all', { lat: 45, lon: -90, hasSubscription: true }, []],
] as const)('%s is led to what it lacks', async (_, more, expected) => {
  const cameras = new LiveList<AppCameraModel>(({ id }) => id)
  cameras.restore([AppCameraModel.parse({ ...record, ...more })])
  const opened: string[] = []
  const push = async ({ path }: { path: string }) => {
    opened.push(path)
    // The user takes each step.
    cameras.change('new', () => ({ lat: 45, lon: -90 }))
    return 'done'
  }
  const home = new Scope('home', undefined, 'home')
    .bind(LocalCamerasUseCase, () => ({ cameras }) as never)
    .bind(Router, () => ({ push }) as never)
    .bind(OnboardingWay, () => ({ isNew: () => false }) as never)
    .bind(DeviceOnboardingAnalyticsUseCase, () => ({ track: vi.fn() }) as never)
  const bloc = new SetupBloc(type => home.get(type), { cameraId: 'new', leads: true })
  await Promise.all([bloc.begin(), bloc.begin()])
  expect(opened).toEqual(expected)
  bloc.dispose()
  home.dispose()
})
