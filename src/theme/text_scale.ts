/** How large the user has text shown: 1 unless they changed it. Asking makes the browser lay out the page. */
export const textScale = (): number => Number.parseFloat(getComputedStyle(document.documentElement).fontSize) / 16
