/** "860 000 000": as numbers are printed on a device, so that eyes find their place again. */
export const groupCharacters = (text: string, size: number): string =>
  text.match(new RegExp(`.{1,${size}}`, 'g'))?.join(' ') ?? text
