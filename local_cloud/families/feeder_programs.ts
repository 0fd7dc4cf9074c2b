import { forUsers, ok, ownState, Refusal, type UserCall } from '../family'
import { devicesOf, isOwnedBy } from '../world/device'
import { daysOfPeriod, type FeederProgram, statusesOf, type TimeSlot } from '../world/feeder'
import { colorOf } from '../world/feeder_programs'
import { feederOf, feedersNamed } from './feeders'

const maxTimeSlots = 12

/** Returns the user's programs, and the programs of other users for feeders that the user can see. */
function programsOf({ cloud: { world }, user }: UserCall): FeederProgram[] {
  const visibleIds = devicesOf(user, world.devices).map(({ id }) => id)
  return world.feederPrograms.filter(
    ({ owner, feeders }) => owner.id === user.id || visibleIds.some(id => feeders.has(id)),
  )
}

function programOf(call: UserCall): FeederProgram {
  const program = programsOf(call).find(({ id }) => String(id) === call.values.program)
  if (!program) throw new Refusal(404, 'FeederProgramDoesNotExist')
  return program
}

function ownProgramOf(call: UserCall): FeederProgram {
  const program = programOf(call)
  if (program.owner.id !== call.user.id) throw new Refusal(403, 'FeederProgramDoesNotBelongToUser')
  return program
}

const toJson = ({ id, name, timeSlots, feeders, owner }: FeederProgram, { cloud: { world } }: UserCall) => ({
  id,
  name,
  timeSlots,
  feeders: [...feeders].map(([feederId, assigned]) => {
    const feeder = world.devices.find(device => device.id === feederId)
    return { feederId, ...assigned, ...(feeder && !isOwnedBy(feeder, owner) && { foreignUserId: owner.id }) }
  }),
})

/** The number of the last program that was created. A deleted program's number isn't used again. */
const lastProgram = ownState(() => ({ id: 63 }))

let lastSlot = 0
const withId = (slot: TimeSlot): TimeSlot => ({ ...slot, id: `slot${++lastSlot}` })

function changeSlot(call: UserCall, change: (slot: TimeSlot) => TimeSlot | undefined): void {
  const program = ownProgramOf(call)
  const slot = program.timeSlots.find(({ id }) => id === call.values.slot)
  if (!slot) throw new Refusal(404, 'FeederProgramTimeSlotDoesntExist')
  program.timeSlots = program.timeSlots.flatMap(each => (each === slot ? (change(slot) ?? []) : each))
}

interface NewProgram {
  readonly name: string
  readonly timeSlots: TimeSlot[]
  readonly feederIds: number[]
}

export default forUsers({
  'GET /api/v1/feeder/programs': call => ok(programsOf(call).map(program => toJson(program, call))),
  'GET /api/v1/feeder/program/status': call => {
    const days = daysOfPeriod(call.query.get('range') ?? '', Date.parse(`${call.query.get('date')}Z`))
    const { feederPrograms } = call.cloud.world
    return ok(feedersNamed(call).flatMap(feeder => statusesOf(feeder, feederPrograms, days, Date.now())))
  },
  'PUT /api/v1/feeder/program': call => {
    const { name, timeSlots, feederIds } = call.body as NewProgram
    const id = ++lastProgram(call).id
    const feeders = new Map(feederIds.map(each => [feederOf(call, each).id, { color: colorOf(id), isActive: true }]))
    const program = { id, name, owner: call.user, timeSlots: timeSlots.map(withId), feeders }
    call.cloud.world.feederPrograms.push(program)
    return ok(toJson(program, call))
  },
  'PATCH /api/v1/feeder/program/:program': call => {
    ownProgramOf(call).name = (call.body as { name: string }).name
    return ok()
  },
  'DELETE /api/v1/feeder/program/:program': call => {
    const { feederPrograms } = call.cloud.world
    feederPrograms.splice(feederPrograms.indexOf(ownProgramOf(call)), 1)
    return ok()
  },
  'PUT /api/v1/feeder/:device/program/:program': call => {
    const { id } = feederOf(call)
    const program = programOf(call)
    program.feeders.set(id, { color: colorOf(program.id), isActive: true })
    return ok()
  },
  'DELETE /api/v1/feeder/:device/program/:program': call => {
    const { id } = feederOf(call)
    programOf(call).feeders.delete(id)
    return ok()
  },
  'PATCH /api/v1/feeder/:device/program/:program/activate': call => {
    const { id } = feederOf(call)
    const program = programOf(call)
    const isActive = call.query.get('isActive') === 'true'
    program.feeders.set(id, { color: colorOf(program.id), isActive })
    return ok()
  },
  'PUT /api/v1/feeder/program/:program/timeslot': call => {
    const program = ownProgramOf(call)
    if (program.timeSlots.length >= maxTimeSlots) throw new Refusal(400, 'MaxTimeSlotsPerProgramReached')
    program.timeSlots = [...program.timeSlots, withId(call.body as TimeSlot)]
    return ok()
  },
  'PATCH /api/v1/feeder/program/:program/timeslot/:slot': call => {
    changeSlot(call, ({ id }) => ({ ...(call.body as TimeSlot), id }))
    return ok()
  },
  'PATCH /api/v1/feeder/program/:program/timeslot/:slot/enable': call => {
    changeSlot(call, slot => ({ ...slot, isEnabled: call.query.get('enable') === 'true' }))
    return ok()
  },
  'DELETE /api/v1/feeder/program/:program/timeslot/:slot': call => {
    changeSlot(call, () => undefined)
    return ok()
  },
})
