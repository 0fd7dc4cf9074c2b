import { AppConfig } from '../../kernel/app_config'
import { settings } from '../../kernel/settings'
import { defineTexts } from '../../kernel/texts'

const texts = defineTexts({
  supportHoursMessage: { us: 'Monday to Friday, 8 am to 5 pm (CT)', eu: 'Monday to Friday, 9:00 to 17:00 (CET)' },
})

/** How the user's region reaches support. */
export const ContactInfo = {
  get hours(): string {
    return texts.supportHoursMessage[AppConfig.region]
  },
  get email(): string {
    return settings.support[AppConfig.region].email
  },
  /** As people know it. */
  get phone(): string {
    return settings.support[AppConfig.region].phone
  },
  get mainEmailUri(): string {
    return `mailto:${this.email}`
  },
  /** For what people think of the maps of animals, in any region. */
  get heatmapMailUri(): string {
    return `mailto:${settings.heatMapEmail}`
  },
  /** Whoever is abroad gets through as well: a number that is written without its country is one of the US. */
  get supportPhoneUri(): string {
    const number = this.phone.replace(/[^+\d]/g, '')
    return `tel:${number.startsWith('+') ? '' : '+1'}${number}`
  },
}
