import { defineServerEnum } from '../../models/json_schemas'

export const defineServerEnumFromList = <const Member extends string>(...members: readonly Member[]) =>
  defineServerEnum(Object.fromEntries(members.map(member => [member, member])) as Readonly<Record<Member, Member>>)
