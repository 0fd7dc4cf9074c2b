import { sendUserCountry } from '../../cloud/api_calls/account'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { provideWhileSignedIn } from '../../kernel/scope'
import { isConnectionFast } from '../../platform/connection_speed'
import { PhoneLocationSensor } from '../../platform/phone_location_sensor'
import { normalizeCountryCode, type UserCountryModel } from '../../utils/countries'
import { getPhoneTimeZone } from '../../utils/phone_time_zone'
import { getTimeZoneCountry } from '../../utils/time_zone_countries'
import { CameraListTouchMonitor } from './camera_list_touch_monitor'

/** The country is sent after nobody has touched the screen for this long, since loading photos is more urgent. */
const quietForMs = 10_000

/**
 * Sends the user's country to the server whenever the home page opens. The app determines the country from the
 * phone's position if the user has already allowed this, else from the phone's time zone.
 */
export class UserCountryUseCase {
  static readonly provided = provideWhileSignedIn(get => {
    const useCase = new UserCountryUseCase(get(CloudProvider), get(PhoneLocationSensor), getPhoneTimeZone)
    void get(CameraListTouchMonitor)
      .whenIdle(quietForMs)
      .then(isOpen => (isOpen ? useCase.detectAndUpdate() : undefined))
    return useCase
  })

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send' | 'isDemoMode'>,
    private readonly sensor: Pick<PhoneLocationSensor, 'isAllowed' | 'current'>,
    private readonly timeZone: () => string,
  ) {}

  /** Sends the user's country to the server. Never rejects, since the country isn't essential for the server. */
  async detectAndUpdate(): Promise<void> {
    if (this.cloud.isDemoMode) return
    try {
      const country = (await this.#byPosition()) ?? this.#byTimeZone()
      if (country) await this.cloud.send(sendUserCountry(country))
      else AppLogger.w('UserCountryUseCase: could not resolve country — skipping API call')
    } catch (error) {
      AppLogger.d(`UserCountryUseCase: API call failed ${error}`)
    }
  }

  async #byPosition(): Promise<UserCountryModel | undefined> {
    try {
      // Don't load the borders of all countries over a slow connection: the file is large.
      if (!isConnectionFast() || !(await this.sensor.isAllowed())) return undefined
      const { lat, lon } = await this.sensor.current({ isExact: false })
      const { iso1A2Code } = await import('@rapideditor/country-coder')
      const code = iso1A2Code([lon, lat])
      return code ? { method: 'gps', countryCode: normalizeCountryCode(code) } : undefined
    } catch (error) {
      AppLogger.d(`UserCountryUseCase: GPS detection failed ${error}`)
      return undefined
    }
  }

  #byTimeZone(): UserCountryModel | undefined {
    const countryCode = getTimeZoneCountry(this.timeZone())
    return countryCode === undefined ? undefined : { method: 'phoneTimezone', countryCode }
  }
}
