export {
  CircleDot as LocationCustomDot,
  CircleSmall as RedDot,
  CircleUserRound as Account,
  Compass as BigCompassBg,
  House as Home,
  Images as Gallery,
  LoaderCircle as CheckStatusLoading,
  Map,
  Map as MapForBanner,
  MapPin as Pin,
  Navigation as Arrow,
  Pointer as OndemandWatermark,
  QrCode as QrCodeIcon,
  Star as RateApp,
  Tornado as Speed45,
  Video as VideoWatermark,
  Wind as Speed16To25,
  Wind as Speed1To6,
  Wind as Speed26To35,
  Wind as Speed36To45,
  Wind as Speed7To15,
} from 'lucide-react'

export {
  Buck as DeerProfile,
  Buck as VovaririLogo,
} from '../drawn_animal_icons'

export {
  FeederPin as PinFeeder,
  WeatherStationPin as PinWs,
} from '../drawn_device_icons'

export {
  Calm as Speed0,
  Degrees180 as Watermark180,
  Degrees360 as Watermark360,
  FourK as FourKWatermark,
  Hq as HqWatermark,
  ViewCone as DirectionSector,
} from '../drawn_sign_icons'

export {
  NotDrawnYet as MapHunting,
  NotDrawnYet as MapHybrid,
  NotDrawnYet as MapLidar,
  NotDrawnYet as MapLight,
  NotDrawnYet as MapPrivateLands,
  NotDrawnYet as MapPublic,
  NotDrawnYet as MapSatellite,
  NotDrawnYet as MonthlySatellite,
  NotDrawnYet as ZoneDetection1,
  NotDrawnYet as ZoneDetection6,
  NotDrawnYet as ZoneDetectionThumb1,
  NotDrawnYet as ZoneDetectionThumb6,
} from '../stand_ins'
