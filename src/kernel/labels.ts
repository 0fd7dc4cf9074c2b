/**
 * Attributes that identify an element for end-to-end tests: its key, device and value, as in
 * "deviceList_signal_Creek|Good". `says` is its label for screen readers.
 */
export function marked(
  key: string,
  { device, value, says }: { device?: string; value?: string; says?: string } = {},
): { 'data-testid': string; 'aria-label'?: string } {
  const testId = (device === undefined ? key : `${key}_${device}`) + (value === undefined ? '' : `|${value}`)
  return says === undefined ? { 'data-testid': testId } : { 'data-testid': testId, 'aria-label': says }
}
