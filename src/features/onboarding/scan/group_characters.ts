/** Separates groups of characters by spaces ("860 000 000"), which makes long numbers easier to compare. */
export const groupCharacters = (text: string, size: number): string =>
  text.match(new RegExp(`.{1,${size}}`, 'g'))?.join(' ') ?? text
