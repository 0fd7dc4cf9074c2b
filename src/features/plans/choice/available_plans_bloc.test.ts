import { expect, it } from 'vitest'
import { AvailablePlansBloc } from './available_plans_bloc'

it('shows an empty list if there is no plan to choose', async () => {
  const bloc = new AvailablePlansBloc(
    { cachedCatalog: [], getBasicCameraPlans: async () => [] },
    { of: () => ({ status: 'loading' }), loadAll: async () => [] },
    { cameras: { records: { value: [] } } } as never,
    { pages: { value: [] } } as never,
    { camera: { id: '300_1' }, action: 'update' } as never,
  )
  expect(await bloc.request.load()).toMatchObject({ status: 'ready' })
  expect(bloc.state.value).toEqual({ cards: [], shown: 'monthly', chosen: {} })
  bloc.dispose()
})
