import { createLucideIcon, type LucideIconNode } from 'lucide-react'
import type { IconShape } from './icon'

/**
 * An icon of our own by the rules of the set: 24 by 24, lines of 2. `filled` is for levels only. Pages that don't use an
 * icon don't load it.
 */
/* @__NO_SIDE_EFFECTS__ */
export function draw(name: string, lines: string, filled?: string): IconShape {
  const nodes: LucideIconNode[] = [['path', { d: lines, key: 'lines' }]]
  if (filled) nodes.push(['path', { d: filled, key: 'filled', fill: 'currentColor', stroke: 'none' }])
  return createLucideIcon(name, nodes)
}

/* @__NO_SIDE_EFFECTS__ */
export function ring(x: number, y: number, radius: number): string {
  return `M${x - radius} ${y}a${radius} ${radius} 0 1 0 ${2 * radius} 0a${radius} ${radius} 0 1 0 ${-2 * radius} 0`
}
