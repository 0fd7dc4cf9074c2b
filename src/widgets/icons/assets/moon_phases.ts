export {
  FirstQuarter,
  FullMoon,
  LastQuarter as ThirdQuarter,
  NewMoon,
  WaningCrescent,
  WaningGibbous,
  WaxingCrescent,
  WaxingGibbous,
} from '../battery_and_moon_icons'
