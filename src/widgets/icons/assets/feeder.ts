export { Hopper100 as HopperFull } from '../drawn_device_icons'
