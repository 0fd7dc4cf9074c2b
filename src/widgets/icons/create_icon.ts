import { createLucideIcon, type LucideIconNode } from 'lucide-react'
import type { IconComponent } from './icon'

/**
 * Creates an icon in the style of the icon set: 24 by 24 units, with lines that are 2 units wide. `filled` is an
 * additional filled shape, only used to show a level. The annotation below lets the build leave out unused icons.
 */
/* @__NO_SIDE_EFFECTS__ */
export function createIcon(name: string, lines: string, filled?: string): IconComponent {
  const nodes: LucideIconNode[] = [['path', { d: lines, key: 'lines' }]]
  if (filled) nodes.push(['path', { d: filled, key: 'filled', fill: 'currentColor', stroke: 'none' }])
  return createLucideIcon(name, nodes)
}

/* @__NO_SIDE_EFFECTS__ */
export function createCircleSvgPath(x: number, y: number, radius: number): string {
  return `M${x - radius} ${y}a${radius} ${radius} 0 1 0 ${2 * radius} 0a${radius} ${radius} 0 1 0 ${-2 * radius} 0`
}
