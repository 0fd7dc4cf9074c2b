export { Buck as DeerAvatarIcon, Buck as DeerIcon } from '../animal_icons'
