import { AppConfig } from '../../kernel/app_config'

/** A first guess at where the phone is, for the time before anyone has signed in. */
export function resolvePhoneRegion(): void {
  const { timeZone } = new Intl.DateTimeFormat().resolvedOptions()
  AppConfig.phoneRegion = timeZone?.startsWith('Europe') ? 'eu' : 'us'
}
