export { Hopper5PercentFullIcon as EmptyFeeder } from '../device_icons'
