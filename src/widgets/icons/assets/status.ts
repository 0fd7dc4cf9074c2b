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
  SdCard10 as SdCard1d24,
  SdCard25 as SdCard24d29,
  SdCard50 as SdCard50d74,
  SdCard75 as SdCard74d89,
  SdCard90 as SdCard90d99,
  SdCard100 as SdCardFull,
  SdCardDvr,
  SdCardErase,
  SdCardPending,
} from '../device_icons'
