export { Buck as DeerAvatarIcon, Buck as DeerIcon } from '../drawn_animal_icons'
