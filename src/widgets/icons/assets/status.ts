export { Battery as BatteryNo, BatteryExclamationPoint as Battery5, PlugZap as Aux100 } from 'lucide-react'
export {
  Battery25PercentFull as Battery25,
  Battery50PercentFull as Battery55,
  Battery75PercentFull as Battery75,
  Battery100PercentFull as Battery100,
} from '../battery_and_moon_icons'
export {
  ExternalBatteryLevelUnknown as AuxPending,
  Hopper5PercentFull as Hopper5,
  Hopper10PercentFull as Hopper10,
  Hopper20PercentFull as Hopper20,
  Hopper40PercentFull as Hopper40,
  Hopper60PercentFull as Hopper60,
  Hopper80PercentFull as Hopper80,
  Hopper100PercentFull as Hopper100,
  HopperLevelUnknown as HopperPending,
  SdCard10PercentFull as SdCard1d24,
  SdCard25PercentFull as SdCard24d29,
  SdCard50PercentFull as SdCard50d74,
  SdCard75PercentFull as SdCard74d89,
  SdCard90PercentFull as SdCard90d99,
  SdCard100PercentFull as SdCardFull,
  SdCardErrorIcon as SdCardErase,
  SdCardOverwriting as SdCardDvr,
  SdCardUsageUnknown as SdCardPending,
} from '../device_icons'
