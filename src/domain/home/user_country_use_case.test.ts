import { expect, it, vi } from 'vitest'
import { UserCountryUseCase } from './user_country_use_case'

const bern = { lat: 46.95, lon: 7.45, accuracy: 10 }

async function sentFor(timeZone: string, position?: typeof bern) {
  const send = vi.fn(async (_: { body?: unknown }) => undefined as never)
  const sensor = {
    isAllowed: async () => position !== undefined,
    current: async () => position ?? Promise.reject('denied'),
  }
  await new UserCountryUseCase({ send, isDemoMode: false }, sensor, () => timeZone).detectAndUpdate()
  return send.mock.calls.map(([{ body }]) => body)
}

it('sends the country by position if allowed, else by time zone, else not at all', async () => {
  expect(await sentFor('America/Chicago', bern)).toEqual([{ Method: 2, CountryCode: 'CH' }])
  expect(await sentFor('Europe/Jersey')).toEqual([{ Method: 3, CountryCode: 'GB' }])
  expect(await sentFor('America/Indiana/Knox')).toEqual([{ Method: 3, CountryCode: 'US' }])
  expect(await sentFor('Asia/Katmandu')).toEqual([{ Method: 3, CountryCode: 'NP' }])
  for (const zone of ['UTC', 'Etc/GMT+5', 'America/Argentina/Buenos_Aires']) expect(await sentFor(zone)).toEqual([])
})
