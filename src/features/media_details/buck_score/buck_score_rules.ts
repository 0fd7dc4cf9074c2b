/** Splits an antler measurement into whole inches and eighths. The eighths aren't reduced: 4/8 stays 4/8. */
export function splitIntoEighths(inches = 0): { readonly whole: number; readonly eighths: number } {
  if (!Number.isFinite(inches) || inches < 0) return { whole: 0, eighths: 0 }
  const all = Math.round(inches * 8)
  return { whole: Math.floor(all / 8), eighths: all % 8 }
}

export const confidencePercent = (confidence = 0): number => Math.round(confidence * 100)

/** Returns a color for how reliable a score is: from red (low) through yellow to green (high). */
export function getBuckScoreConfidenceColor(percent: number): string {
  const steps = [
    [50, '#ff4215'],
    [60, '#ff9f03'],
    [70, '#ffce00'],
    [80, '#ffea00'],
    [90, '#d4ff00'],
  ] as const
  return steps.find(([most]) => percent <= most)?.[1] ?? '#a6ff00'
}
