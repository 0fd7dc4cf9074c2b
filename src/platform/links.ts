/** Opens an address outside the app. Says whether the phone took it. */
export function openLink(address: string): boolean {
  return window.open(address, '_blank', 'noopener=no') !== null
}
