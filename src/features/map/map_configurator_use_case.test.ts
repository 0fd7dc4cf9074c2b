/*
 * Checks that the server's addresses replace the built-in ones map by map, using a preference
 * store in memory and a fake cloud with one fixed answer.
 */
import { expect, it } from 'vitest'
import { InMemorySynchronousStorage } from '../../platform/synchronous_storage'
import { createInMemoryPreferenceStore } from '../../storage/in_memory_preference_store'
import { MapConfiguratorUseCase } from './map_configurator_use_case'

it('uses the built-in addresses for maps that are missing in the server’s configuration', async () => {
  const storage = new InMemorySynchronousStorage()
  const privateLands = { url: 'https://parcels.example/', query: 'https://owners.example/' }
  const configurator = new MapConfiguratorUseCase(
    { send: async () => ({ maps: { private_lands: privateLands, hunting_lands: null } }) as never },
    createInMemoryPreferenceStore(storage),
  )
  // Reads the getter anew at each call, so that the results before and after loading can differ.
  const landAddresses = () => {
    const lands = configurator.mapConfig.features.filter(({ type }) => type.endsWith('LandsStyle'))
    return lands.map(({ url, infoUrl }) => ({ url, query: infoUrl }))
  }
  const [hunting, publicLands] = landAddresses()
  expect(hunting?.url).toBeTruthy()
  await configurator.loadConfiguration()
  // Hunting lands are `null` and public lands are absent: both keep their defaults.
  expect(landAddresses()).toEqual([hunting, publicLands, privateLands])
})
