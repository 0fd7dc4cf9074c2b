import { provideWhileAppIsOpen } from '../kernel/scope'

interface UserAgentData {
  getHighEntropyValues(hints: readonly string[]): Promise<{ platformVersion?: string; model?: string }>
}

/** The phone's operating system version and model. Empty if the browser doesn't provide them. */
export class DeviceInfoManager {
  static readonly provided = provideWhileAppIsOpen(() => new DeviceInfoManager())

  osVersion = ''
  model = ''

  async load(): Promise<void> {
    const userAgent = (navigator as { userAgentData?: UserAgentData }).userAgentData
    const values = await userAgent?.getHighEntropyValues(['platformVersion', 'model'])
    this.osVersion = values?.platformVersion ?? ''
    this.model = values?.model ?? ''
  }
}
