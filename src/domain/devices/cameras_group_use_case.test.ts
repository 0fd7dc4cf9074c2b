import { expect, it } from 'vitest'
import type { Operation } from '../../cloud/operation'
import { expectNoLeaks } from '../../kernel/expect_no_leaks'
import { AppFailure } from '../../kernel/failure'
import { KeyValueStore } from '../../storage/key_value_store'
import { CamerasDbProvider } from './cameras_db_provider'
import { CamerasGroupUseCase } from './cameras_group_use_case'
import { GroupsDbProvider } from './groups_db_provider'
import { LocalCamerasUseCase } from './local_cameras_use_case'

const untilTestEnds = expectNoLeaks()
const boxes = new KeyValueStore()
const noLine = new AppFailure('unreachable', 'on purpose')

it('makes a group once, also when the word of it was lost on the first try', async () => {
  const names: string[] = []
  let isLineCut = false
  const cloud = {
    async send({ method, path, body, answer }: Operation<unknown>) {
      if (method === 'POST' && path.endsWith('/group')) {
        names.push((body as { groupName: string }).groupName)
        isLineCut = names.length === 1
        return undefined
      }
      if (isLineCut) throw noLine
      return answer?.parse(names.map((groupName, id) => ({ id, groupName, devicePhysicalIds: [] })))
    },
  }
  const local = untilTestEnds(new LocalCamerasUseCase(new CamerasDbProvider(boxes), new GroupsDbProvider(boxes)))
  const groups = new CamerasGroupUseCase(cloud as never, local)
  await expect(groups.addToGroupNamed('Creek', 'a')).rejects.toBe(noLine)
  isLineCut = false
  await groups.addToGroupNamed('Creek', 'a')
  expect(names).toEqual(['Creek'])
  expect(local.groups.records.value).toEqual([{ id: 0, name: 'Creek', devices: ['a'] }])
})
