import { cabin } from '@lucide/lab'
import { createLucideIcon } from 'lucide-react'

// From the drawers' second set, which has the same rules.

export const Cabin = /* @__PURE__ */ createLucideIcon('cabin', cabin)
