export { Battery as BatteryNo, BatteryExclamationPoint as Battery5, PlugZap as Aux100 } from 'lucide-react'
export { Battery25, Battery50 as Battery55, Battery75, Battery100 } from '../battery_and_moon_icons'
export {
  AuxPending,
  Hopper5,
  Hopper10,
  Hopper20,
  Hopper40,
  Hopper60,
  Hopper80,
  Hopper100,
  HopperPending,
  SdCard10PercentFull as SdCard1d24,
  SdCard25PercentFull as SdCard24d29,
  SdCard50PercentFull as SdCard50d74,
  SdCard75PercentFull as SdCard74d89,
  SdCard90PercentFull as SdCard90d99,
  SdCard100PercentFull as SdCardFull,
  SdCardDvr,
  SdCardErase,
  SdCardPending,
} from '../device_icons'
