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

export { WeatherStation as RwsIcon } from '../drawn_device_icons'
export { Moonrise, Moonset } from '../drawn_sign_icons'
export * from './moon_phases'
