export { Hopper5PercentFull as EmptyFeeder } from '../device_icons'
