export { Hopper5 as EmptyFeeder } from '../drawn_device_icons'
