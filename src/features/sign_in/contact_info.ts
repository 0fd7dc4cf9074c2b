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
  get supportPhoneUri(): string {
    return `tel:${this.phone.replaceAll('-', '')}`
  },
}
