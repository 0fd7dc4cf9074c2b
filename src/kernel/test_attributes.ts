/**
 * Attributes that identify an element for end-to-end tests: its key, device and value, as in
 * "deviceList_signal_Creek|Good". `label` is its text for screen readers.
 */
export function getTestIdAttributes(
  key: string,
  { device, value, label }: { device?: string; value?: string; label?: string } = {},
): { 'data-testid': string; 'aria-label'?: string } {
  const testId = (device === undefined ? key : `${key}_${device}`) + (value === undefined ? '' : `|${value}`)
  return label === undefined ? { 'data-testid': testId } : { 'data-testid': testId, 'aria-label': label }
}
