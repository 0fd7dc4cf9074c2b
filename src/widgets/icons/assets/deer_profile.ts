export { BuckIcon as DeerAvatarIcon, BuckIcon as DeerIcon } from '../animal_and_tree_stand_icons'
