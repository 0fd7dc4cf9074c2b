import { createLucideIcon, type LucideIconNode } from 'lucide-react'
import type { IconComponent } from './icon'

// Icons for batteries and the moon, which are missing in the icon set. They look like the set's icons: 24 by 24
// units, with lines that are 2 units wide. Only the battery level and the illuminated part of the moon are filled.

const filled = { fill: 'currentColor', stroke: 'none' }

/* @__NO_SIDE_EFFECTS__ */
function battery(share: number): IconComponent {
  const level: LucideIconNode = ['rect', { x: 5, y: 9, width: 12 * share, height: 6, rx: 0.5, key: 'level', ...filled }]
  return createLucideIcon(`battery-${share * 100}`, [
    ['rect', { x: 2, y: 6, width: 18, height: 12, rx: 2, key: 'case' }],
    ['path', { d: 'M23 10v4', key: 'pole' }],
    level,
  ])
}

export const Battery100PercentFullIcon = battery(1)
export const Battery75PercentFullIcon = battery(0.75)
export const Battery50PercentFullIcon = battery(0.5)
export const Battery25PercentFullIcon = battery(0.25)

/**
 * Creates the icon of a moon phase. `lit` is the outline of the moon's illuminated part, as seen from the northern
 * hemisphere.
 */
/* @__NO_SIDE_EFFECTS__ */
function moon(name: string, lit: string): IconComponent {
  return createLucideIcon(name, [
    ['circle', { cx: 12, cy: 12, r: 9, key: 'rim' }],
    ['path', { d: lit, key: 'lit', ...filled }],
  ])
}

const rightHalf = 'M12 3a9 9 0 0 1 0 18'
const leftHalf = 'M12 3a9 9 0 0 0 0 18'

export const NewMoon = moon('moon-new', '')
export const WaxingCrescentMoon = moon('moon-waxing-crescent', `${rightHalf}A5 9 0 0 0 12 3`)
export const FirstQuarterMoon = moon('moon-first-quarter', `${rightHalf}z`)
export const WaxingGibbousMoon = moon('moon-waxing-gibbous', `${rightHalf}A5 9 0 0 1 12 3`)
export const FullMoon = moon('moon-full', `${rightHalf}a9 9 0 0 1 0 -18`)
export const WaningGibbousMoon = moon('moon-waning-gibbous', `${leftHalf}A5 9 0 0 0 12 3`)
export const LastQuarterMoon = moon('moon-last-quarter', `${leftHalf}z`)
export const WaningCrescentMoon = moon('moon-waning-crescent', `${leftHalf}A5 9 0 0 1 12 3`)

export const moonIcons = {
  newMoon: NewMoon,
  waxingCrescent: WaxingCrescentMoon,
  firstQuarter: FirstQuarterMoon,
  waxingGibbous: WaxingGibbousMoon,
  fullMoon: FullMoon,
  waningGibbous: WaningGibbousMoon,
  lastQuarter: LastQuarterMoon,
  waningCrescent: WaningCrescentMoon,
} as const
