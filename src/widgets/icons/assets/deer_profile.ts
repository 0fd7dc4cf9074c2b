export { Buck as DeerAvatarIcon, Buck as DeerIcon } from '../animal_and_tree_stand_icons'
