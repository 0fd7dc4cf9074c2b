/*
 * Links a flat list of categories into a tree and translates selections to and from it. A
 * selection is a list of IDs in which a category stands for all that lies below it. Checking a
 * leaf walks up through its parents, while shortening a selection walks down and merges on the way
 * back, so both directions of the links must agree. Groups and icon names come from the same nodes
 * and from the parts of their IDs.
 */
import * as z from 'zod/mini'
import { reportError } from '../../kernel/error_reporting'
import { decapitalize } from '../../utils/text'
import { createOptionalSchema } from '../json_schemas'

export interface MapObjectsFilter {
  /** IDs of the selected categories. A category includes all its subcategories. */
  readonly categories: readonly string[]
  /** In the phone's local time: "2024-05-01T06:30". */
  readonly from?: string | undefined
  readonly to?: string | undefined
}

export const rootMapObjectCategoryId = 'All'
export const allMapObjectsFilter: MapObjectsFilter = { categories: [rootMapObjectCategoryId] }

/**
 * `allMapObjectsFilter` isn't empty in this sense, as it names the root. An empty string as a date
 * counts as unset.
 */
export const isMapObjectsFilterEmpty = ({ categories, from, to }: MapObjectsFilter): boolean =>
  categories.length === 0 && !from && !to

export type MapObjectCategoryModel = z.infer<typeof MapObjectCategoryModel>
export const MapObjectCategoryModel = z.object({
  category: z.string(),
  parentCategory: createOptionalSchema(z.string()),
  displayName: z.string(),
})

export interface CategoryNode {
  readonly id: string
  readonly name: string
  readonly parent?: CategoryNode
  readonly children: readonly CategoryNode[]
}

interface Growing extends CategoryNode {
  parent?: Growing
  children: Growing[]
}

/** Builds the tree of categories. Throws if there is no root. */
export function buildMapObjectCategoryTree(categories: readonly MapObjectCategoryModel[]): CategoryNode {
  // Creates the nodes before linking them, so a subcategory may come before its parent in the
  // list.
  const nodes = new Map<string, Growing>(
    categories.map(({ category: id, displayName: name }) => [id, { id, name, children: [] }]),
  )
  const root = nodes.get(rootMapObjectCategoryId)
  if (!root) throw new Error(`Root category "${rootMapObjectCategoryId}" not found`)
  const hang = (node: Growing, parent: Growing) => {
    node.parent = parent
    parent.children.push(node)
  }
  for (const { category, parentCategory: parentId = rootMapObjectCategoryId } of categories) {
    const node = nodes.get(category)
    // The root has to be skipped: without a parent of its own, it would be hung below itself, and
    // walks through the tree would not end.
    if (!node || node === root) continue
    let parent = nodes.get(parentId)
    if (!parent) {
      reportError('map object categories', new Error(`“${parentId}”, the parent of “${category}”, is missing`))
      parent = { id: parentId, name: parentId, children: [] }
      // Stored so that further subcategories with the same missing parent share this node, and the
      // error is reported once.
      nodes.set(parentId, parent)
      hang(parent, root)
    }
    hang(node, parent)
  }
  return root
}

/**
 * Leaves out the node itself, so the result is empty for a node without children.
 */
export const getLowestLevelCategories = (node: CategoryNode): readonly CategoryNode[] =>
  node.children.flatMap(child => (child.children.length === 0 ? [child] : getLowestLevelCategories(child)))

export const isSelectedIn = (node: CategoryNode, selection: readonly string[]): boolean =>
  selection.includes(node.id) || (node.parent !== undefined && isSelectedIn(node.parent, selection))

/**
 * The shortest list of categories for a selection: a category replaces its subcategories if all of them are selected.
 */
export function mergeFullySelectedSubcategories(
  node: CategoryNode,
  isChosen: (leaf: CategoryNode) => boolean,
): readonly string[] {
  // A root without children gives an empty list, even if it's chosen.
  if (node.children.length === 0) return node.parent && isChosen(node) ? [node.id] : []
  const parts = node.children.map(child => ({ child, chosen: mergeFullySelectedSubcategories(child, isChosen) }))
  // A child is whole if it's represented by its own ID. If `A` yields just `A_1`, its parent can't
  // be merged either.
  const isWhole = parts.every(({ child, chosen }) => chosen.length === 1 && chosen[0] === child.id)
  return isWhole ? [node.id] : parts.flatMap(({ chosen }) => chosen)
}

export const isMapShapeCategory = (id: string): boolean => id.startsWith('MapTools')

/** Keeps only the selected categories of markers, or only those of lines and areas. */
export const restrictSelection = (root: CategoryNode, selection: readonly string[], offered: 'markers' | 'tools') =>
  mergeFullySelectedSubcategories(
    root,
    leaf => isSelectedIn(leaf, selection) && isMapShapeCategory(leaf.id) === (offered === 'tools'),
  )

export interface MapObjectCategoryGroup {
  readonly node: CategoryNode
  readonly leaves: readonly CategoryNode[]
}

/** Groups of categories for the filter page. Lines and areas are separate groups. */
export function getMapObjectCategoryGroups(root: CategoryNode): readonly MapObjectCategoryGroup[] {
  // `MapTools` gives way to its children, but stays as a group if it has none.
  const heads = root.children.flatMap(node =>
    node.id === 'MapTools' && node.children.length > 0 ? node.children : [node],
  )
  return heads.map(node => ({
    node,
    leaves: node.children.length === 0 ? [node] : getLowestLevelCategories(node),
  }))
}

export function getMapObjectCategoryIconName({ id, parent }: CategoryNode): string {
  if (id === 'MapTools_Line_Trail') return 'path'
  // Uses `||` because an ID that ends with an underscore has an empty last part.
  const last = decapitalize(id.split('_').at(-1) ?? '') || 'other'
  const isOfTools = isMapShapeCategory(id)
  if (!isOfTools) return last
  // The parent decides for `MapTools_Line_Fence`, the ID itself for `MapTools_Line`.
  return parent?.id.endsWith('Line') || id.endsWith('Line') ? 'line' : 'area'
}
