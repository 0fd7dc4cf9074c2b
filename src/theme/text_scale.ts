/** The user's text size, 1 by default. Reading it forces a layout. */
export const textScale = (): number => Number.parseFloat(getComputedStyle(document.documentElement).fontSize) / 16
