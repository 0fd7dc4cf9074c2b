import { expect, it, vi } from 'vitest'
import type { ApiCall } from '../../cloud/api_call'
import { TagsUseCase } from './tags_use_case'

it('removes one tag, and keeps those that another phone has added meanwhile', async () => {
  const imageTags = ['Buck', 'Mine', 'Theirs'].map((name, tagId) => ({ name, tagId }))
  const send = vi.fn(async ({ method, path }: ApiCall<unknown>) =>
    path.includes('/images/') && method === 'GET' ? { imageTags } : [],
  )
  const tags = new TagsUseCase({ send } as never, { isOn: () => false })
  await tags.removeTag({ imageGuid: 'a', deviceId: 1 }, 'Mine')
  const sent = send.mock.calls.find(([{ method }]) => method === 'PATCH')
  expect(sent?.[0].body).toMatchObject({ tags: [{ name: 'Buck' }, { name: 'Theirs' }] })
  tags.dispose()
})
