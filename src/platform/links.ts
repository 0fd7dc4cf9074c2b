/** Opens an address outside the app. Says whether the phone took it. */
export function openLink(address: string): boolean {
  const opened = window.open(address, '_blank', 'noopener=no')
  // What opens there could lead the app itself elsewhere.
  if (opened) opened.opener = null
  return opened !== null
}
