import { AppConfig, type UserRegion } from '../../kernel/app_config'
import { settings } from '../../kernel/settings'
import { defineTexts } from '../../kernel/texts'

const texts = defineTexts({
  supportHoursMessage: { us: 'Monday to Friday, 8 am to 5 pm (CT)', eu: 'Monday to Friday, 9:00 to 17:00 (CET)' },
})

/** How the user's region reaches support. Who isn't signed in has none yet: theirs is where the phone is. */
export const ContactInfo = {
  get region(): UserRegion {
    return AppConfig.hostUrl === undefined ? AppConfig.phoneRegion : AppConfig.userRegion
  },
  get hours(): string {
    return texts.supportHoursMessage[this.region]
  },
  get email(): string {
    return settings.support[this.region].email
  },
  get phone(): string {
    return settings.support[this.region].phone
  },
  get mainEmailUri(): string {
    return `mailto:${this.email}`
  },
  /** For what people think of the maps of animals, in any region. */
  get heatmapMailUri(): string {
    return `mailto:${settings.heatMapEmail}`
  },
  get supportPhoneUri(): string {
    return `tel:${this.phone.replaceAll('-', '')}`
  },
}
