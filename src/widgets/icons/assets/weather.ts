export {
  ArrowDownToLine as Underfoot,
  ArrowUpToLine as Overhead,
  CircleQuestionMark as Na,
  Cloud as Cloudy,
  CloudHail as Sleet,
  CloudLightning as Tstorm,
  CloudRain as Rain,
  CloudSnow as Flurries,
  CloudSun as Pcloudy,
  CloudSunRain as Pcloudyr,
  Cloudy as Mcloudy,
  Droplet as Drop,
  Droplets as Humidity,
  Gauge as Pressure,
  Haze as Hazy,
  Snowflake as Snow,
  Sun as Clear,
  Sun as Sunny,
  Sunrise,
  SunSnow as Pcloudys,
  Sunset,
  Wind,
} from 'lucide-react'

export { WeatherStationIcon as RwsIcon } from '../device_icons'
export { Moonrise, Moonset } from '../media_and_sky_icons'
export * from './moon_phases'
