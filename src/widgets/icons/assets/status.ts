export { Battery as BatteryNo, BatteryExclamationPoint as Battery5, PlugZap as Aux100 } from 'lucide-react'
export {
  Battery25PercentFullIcon as Battery25,
  Battery50PercentFullIcon as Battery55,
  Battery75PercentFullIcon as Battery75,
  Battery100PercentFullIcon as Battery100,
} from '../battery_and_moon_icons'
export {
  ExternalBatteryLevelUnknownIcon as AuxPending,
  Hopper5PercentFullIcon as Hopper5,
  Hopper10PercentFullIcon as Hopper10,
  Hopper20PercentFullIcon as Hopper20,
  Hopper40PercentFullIcon as Hopper40,
  Hopper60PercentFullIcon as Hopper60,
  Hopper80PercentFullIcon as Hopper80,
  Hopper100PercentFullIcon as Hopper100,
  HopperLevelUnknownIcon as HopperPending,
  SdCard10PercentFullIcon as SdCard1d24,
  SdCard25PercentFullIcon as SdCard24d29,
  SdCard50PercentFullIcon as SdCard50d74,
  SdCard75PercentFullIcon as SdCard74d89,
  SdCard90PercentFullIcon as SdCard90d99,
  SdCard100PercentFullIcon as SdCardFull,
  SdCardErrorIcon as SdCardErase,
  SdCardOverwritingIcon as SdCardDvr,
  SdCardUsageUnknownIcon as SdCardPending,
} from '../device_icons'
