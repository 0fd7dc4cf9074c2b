/**
 * Marks an element for the tests that drive the app and for screen readers. Tests find it by its key, with the device
 * it belongs to and the value it shows ("deviceList_signal_Creek|Good"); a reader hears the words that `says` gives.
 */
export function marked(
  key: string,
  { device, value, says }: { device?: string; value?: string; says?: string } = {},
): { 'data-testid': string; 'aria-label'?: string } {
  const testId = (device === undefined ? key : `${key}_${device}`) + (value === undefined ? '' : `|${value}`)
  return says === undefined ? { 'data-testid': testId } : { 'data-testid': testId, 'aria-label': says }
}
