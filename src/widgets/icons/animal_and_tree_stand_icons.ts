import { createIcon } from './create_icon'

const deerFace = 'M9 13l1.5 7a1.5 1.5 0 0 0 3 0L15 13'
const ears = 'M9 13c-2 .5-4-.5-5-2.5M15 13c2 .5 4-.5 5-2.5'
export const BuckIcon = createIcon(
  'buck',
  `${deerFace}M9 13h6${ears}M10 13v-2.5C6.5 10 5 7 5 3M8 9V4M14 13v-2.5C17.5 10 19 7 19 3M16 9V4`,
)
export const MooseIcon = createIcon(
  'moose',
  'M9 12v6a3 3 0 0 0 6 0v-6zM9 12C5 12 2 9 2 4l2.5 2L6 3.5L8 6c.5 2.5 2 4 2 6M15 12c4 0 7-3 7-8l-2.5 2L18 3.5L16 6c-.5 2.5-2 4-2 6',
)
export const DoeIcon = createIcon(
  'doe',
  'M8 10l2 9.5a2 2 0 0 0 4 0L16 10zM8 10C5 10 3 8 2.5 4C6 4 8.5 6 9.5 10M16 10c3 0 5-2 5.5-6c-3.5 0-6 2-7 6',
)
export const AntlerIcon = createIcon('antler', 'M7 22c-1-9 3-14 11-19M7 15L3 10M9 10.5L7 4M13 6.5L12.5 2')
export const TurkeyIcon = createIcon(
  'turkey',
  'M3 15a9 9 0 0 1 18 0M12 6v3M6.5 8.5l2 2M17.5 8.5l-2 2M8 16a4 4 0 0 0 8 0c0-2.5-1.5-4-4-4s-4 1.5-4 4M12 15v2M10.5 20L9 22M13.5 20l1.5 2',
)

const trunk = 'M18 2v20'
export const HangOnStandIcon = createIcon('hang-on-stand', `${trunk}M5 14h13M8 14V8h6M7 14l11 6`)
export const ClimberStandIcon = createIcon('climber-stand', `${trunk}M7 18h11M7 12h11M9 6V2M6.5 4.5L9 2l2.5 2.5`)
