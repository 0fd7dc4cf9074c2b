import { AppConfig } from '../../kernel/app_config'
import { appBuildTimeSettings } from '../../kernel/build_time_settings'
import { defineTexts } from '../../kernel/texts'

const texts = defineTexts({
  supportHoursMessage: { us: 'Monday to Friday, 8 am to 5 pm (CT)', eu: 'Monday to Friday, 9:00 to 17:00 (CET)' },
})

/** How to contact support in the user's region. */
export const ContactInfo = {
  get hours(): string {
    return texts.supportHoursMessage[AppConfig.region]
  },
  get email(): string {
    return appBuildTimeSettings.support[AppConfig.region].email
  },
  /** The phone number of the support, formatted for display. */
  get phone(): string {
    return appBuildTimeSettings.support[AppConfig.region].phone
  },
  get mainEmailUri(): string {
    return `mailto:${this.email}`
  },
  /** The link to send feedback about heat maps by email, the same in all regions. */
  get heatmapMailUri(): string {
    return `mailto:${appBuildTimeSettings.heatMapEmail}`
  },
  /**
   * The link to call the support. It always has a country code, so that it works abroad. Numbers without one are US
   * numbers.
   */
  get supportPhoneUri(): string {
    const number = this.phone.replace(/[^+\d]/g, '')
    return `tel:${number.startsWith('+') ? '' : '+1'}${number}`
  },
}
