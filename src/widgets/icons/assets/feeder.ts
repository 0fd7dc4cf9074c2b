export { Hopper100PercentFullIcon as HopperFull } from '../device_icons'
