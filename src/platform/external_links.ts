/** Opens a URL outside the app. Returns whether that worked. */
export function openExternalUrl(address: string): boolean {
  const opened = window.open(address, '_blank', 'noopener=no')
  // Remove the opened page's access to this window: it could navigate the app to another URL.
  if (opened) opened.opener = null
  return opened !== null
}
