import { inApp } from '../kernel/scope'

interface UserAgentData {
  getHighEntropyValues(hints: readonly string[]): Promise<{ platformVersion?: string; model?: string }>
}

/** The phone's system version and model, as far as the browser tells them; unknown ones are empty. */
export class DeviceInfoManager {
  static readonly provided = inApp(() => new DeviceInfoManager())

  osVersion = ''
  model = ''

  async load(): Promise<void> {
    const userAgent = (navigator as { userAgentData?: UserAgentData }).userAgentData
    const told = await userAgent?.getHighEntropyValues(['platformVersion', 'model'])
    this.osVersion = told?.platformVersion ?? ''
    this.model = told?.model ?? ''
  }
}
