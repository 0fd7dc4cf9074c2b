import { AppConfig } from '../../kernel/app_config'
import { settings } from '../../kernel/settings'

/** How the user's region reaches support. */
export const ContactInfo = {
  get email(): string {
    return settings.support[AppConfig.userRegion].email
  },
  get phone(): string {
    return settings.support[AppConfig.userRegion].phone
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
