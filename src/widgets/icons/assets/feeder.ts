export { Hopper100 as HopperFull } from '../device_icons'
