/** Returns the user's text size, 1 by default. Slow, since it can force the browser to update the layout. */
export const getTextScale = (): number => Number.parseFloat(getComputedStyle(document.documentElement).fontSize) / 16
