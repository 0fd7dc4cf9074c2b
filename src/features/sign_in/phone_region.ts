import { AppConfig } from '../../kernel/app_config'
import { phoneTimeZone } from '../../utils/time_zone_countries'

/** A first guess at where the phone is, for the time before anyone has signed in. Nobody is asked for their position. */
export function resolvePhoneRegion(): void {
  AppConfig.phoneRegion = phoneTimeZone().startsWith('Europe') ? 'eu' : 'us'
}
