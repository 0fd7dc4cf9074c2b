export {
  FirstQuarterMoon as FirstQuarter,
  FullMoon,
  LastQuarterMoon as ThirdQuarter,
  NewMoon,
  WaningCrescentMoon as WaningCrescent,
  WaningGibbousMoon as WaningGibbous,
  WaxingCrescentMoon as WaxingCrescent,
  WaxingGibbousMoon as WaxingGibbous,
} from '../battery_and_moon_icons'
