export {
  FirstQuarter,
  FullMoon,
  LastQuarter as ThirdQuarter,
  NewMoon,
  WaningCrescent,
  WaningGibbous,
  WaxingCrescent,
  WaxingGibbous,
} from '../drawn_icons'
