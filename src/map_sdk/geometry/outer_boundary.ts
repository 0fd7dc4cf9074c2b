import { booleanClockwise } from '@turf/turf'
import type { Position } from 'geojson'
import RBush, { type BBox } from 'rbush'

/** An edge of an outline, with its bounding box. */
interface Edge extends BBox {
  readonly index: number
  readonly startX: number
  readonly startY: number
  /** Distance from the start to the end. */
  readonly dx: number
  readonly dy: number
}

interface Crossing {
  readonly other: Edge
  /** Position on the edge, from 0 at its start to 1 at its end. */
  readonly at: number
}

/** Marks a crossing at which a ring has been closed. */
const passedTwice = -1

/** Limits the work for outlines with thousands of long edges. */
const maxComparedEdges = 5_000_000

/**
 * Finds the outer boundary of an outline that crosses itself. Returns closed rings that enclose the same land as the
 * outline, and only touch each other. Undefined if the outline doesn't cross itself, or if it's too complex.
 *
 * Follows the outline counterclockwise and turns right at each crossing. So it only needs the crossings on the boundary.
 * Inside, there can be millions of others.
 */
export function findOuterBoundary(outline: readonly Position[]): Position[][] | undefined {
  const edges = createEdges(outline)
  const edgeAt = (index: number) => edges.at(index % edges.length) as Edge
  const first = edges.reduce<Edge | undefined>(
    (first, edge) => (first && isLeftOf(first, edge) ? first : edge),
    undefined,
  )
  if (!first) return undefined
  const tree = new RBush<Edge>().load(edges)

  let isForward = crossProduct(first, edgeAt(first.index - 1)) < 0
  let edge = isForward ? first : edgeAt(first.index - 1)
  let at = isForward ? 0 : 1
  let previous: Edge | undefined
  let comparedEdges = 0

  const rings: Position[][] = []
  const boundary: Position[] = []
  const visitedCrossings = new Map<number, number>()
  while (true) {
    const nearby = tree.search(edge)
    comparedEdges += nearby.length
    if (comparedEdges > maxComparedEdges) return undefined
    const crossing = findNextCrossing(edge, nearby, at, isForward, previous)
    if (crossing) {
      const { other } = crossing
      const position = [edge.startX + crossing.at * edge.dx, edge.startY + crossing.at * edge.dy]
      // If the boundary has returned to this crossing, everything since then is a ring of its own.
      const id = Math.min(edge.index, other.index) * edges.length + Math.max(edge.index, other.index)
      const start = visitedCrossings.get(id)
      // The boundary passes a crossing at most twice. With rounding errors, it could go on forever.
      if (start === passedTwice) return undefined
      if (start !== undefined) rings.push(boundary.splice(start))
      visitedCrossings.set(id, start === undefined ? boundary.length : passedTwice)
      boundary.push(position)
      at = getPositionOfCrossing(other, edge)
      isForward = crossProduct(edge, other) > 0 !== isForward
      previous = edge
      edge = other
    } else {
      const corner = isForward ? edgeAt(edge.index + 1) : edge
      boundary.push([corner.startX, corner.startY])
      if (corner === first) break
      edge = edgeAt(edge.index + (isForward ? 1 : -1))
      at = isForward ? 0 : 1
      previous = undefined
    }
  }
  if (visitedCrossings.size === 0) return undefined
  return [...rings, boundary].filter(({ length }) => length > 2).map(ring => [...ring, ...ring.slice(0, 1)])
}

function createEdges(outline: readonly Position[]): readonly Edge[] {
  const corners = separateTouchingCorners(outline)
  return corners.map(([startX, startY], index) => {
    const [endX, endY] = corners[(index + 1) % corners.length] ?? [startX, startY]
    const box = {
      minX: Math.min(startX, endX),
      minY: Math.min(startY, endY),
      maxX: Math.max(startX, endX),
      maxY: Math.max(startY, endY),
    }
    return { index, startX, startY, dx: endX - startX, dy: endY - startY, ...box }
  })
}

/**
 * Moves each corner inwards by 0.1 mm or more, depending on the size of the outline. Otherwise, a corner could lie exactly
 * on another corner or edge, and `findNextCrossing` would miss that the outline crosses itself there. Directions and
 * distances differ slightly, so that edges on the same line are separated, too.
 */
function separateTouchingCorners(outline: readonly Position[]): readonly (readonly [x: number, y: number])[] {
  // Leaves out repeated corners, which would become edges without a direction.
  const corners = outline.filter(
    ([x, y], index) => x !== outline.at(index - 1)?.[0] || y !== outline.at(index - 1)?.[1],
  )
  const getAngle = ([fromX = 0, fromY = 0]: Position, [toX = 0, toY = 0]: Position) =>
    Math.atan2(toY - fromY, toX - fromX)
  const [[firstX = 0, firstY = 0] = []] = corners
  const size = corners.reduce((max, [x = 0, y = 0]) => Math.max(max, Math.hypot(x - firstX, y - firstY)), 0)
  const minDistance = Math.max(1e-9, size * 2e-7)
  const insideTurn = booleanClockwise([...outline]) ? Math.PI : 0
  return corners.map((corner, index) => {
    const [x = 0, y = 0] = corner
    const toNext = getAngle(corner, corners[(index + 1) % corners.length] ?? [])
    const toPrevious = getAngle(corner, corners.at(index - 1) ?? [])
    const halfway = toNext + ((toPrevious - toNext + 2 * Math.PI) % (2 * Math.PI)) / 2
    // Multiples of irrational numbers never repeat.
    const angle = halfway + insideTurn + ((index * Math.E) % 1) * 0.2 - 0.1
    const distance = minDistance * (1 + ((index * Math.SQRT2) % 1))
    return [x + distance * Math.cos(angle), y + distance * Math.sin(angle)]
  })
}

const isLeftOf = (a: Edge, b: Edge): boolean => a.startX < b.startX || (a.startX === b.startX && a.startY < b.startY)

/** Positive if `b` turns to the left of `a`. */
const crossProduct = (a: Edge, b: Edge): number => a.dx * b.dy - a.dy * b.dx

/** Where `edge` crosses the line through `other`, from 0 at the edge's start to 1 at its end. */
const getPositionOfCrossing = (edge: Edge, other: Edge): number =>
  ((other.startX - edge.startX) * other.dy - (other.startY - edge.startY) * other.dx) / crossProduct(edge, other)

/** Finds the next crossing on an edge after the position `from`. Edges that only touch each other don't cross. */
function findNextCrossing(
  edge: Edge,
  others: readonly Edge[],
  from: number,
  isForward: boolean,
  previous: Edge | undefined,
): Crossing | undefined {
  let [low, high] = isForward ? [from, 1] : [0, from]
  let next: Edge | undefined
  for (const other of others) {
    const at = getPositionOfCrossing(edge, other)
    // For parallel edges, `at` is infinite or not a number.
    if (!(at > low && at < high) || other === previous) continue
    const atOther = getPositionOfCrossing(other, edge)
    if (!(atOther > 0 && atOther < 1)) continue
    next = other
    if (isForward) high = at
    else low = at
  }
  return next && { other: next, at: isForward ? high : low }
}
