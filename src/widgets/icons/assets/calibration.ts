export { Hopper5 as EmptyFeeder } from '../device_icons'
