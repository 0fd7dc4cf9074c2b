export { Hopper100PercentFull as HopperFull } from '../device_icons'
