import { bearFace, cabin, catBig, foxFaceTail, pigHead } from '@lucide/lab'
import { createLucideIcon } from 'lucide-react'

// From the drawers' second set, which has the same rules.

export const BearFace = /* @__PURE__ */ createLucideIcon('bear-face', bearFace)
export const Cabin = /* @__PURE__ */ createLucideIcon('cabin', cabin)
export const CatBig = /* @__PURE__ */ createLucideIcon('cat-big', catBig)
export const FoxFaceTail = /* @__PURE__ */ createLucideIcon('fox-face-tail', foxFaceTail)
export const PigHead = /* @__PURE__ */ createLucideIcon('pig-head', pigHead)
