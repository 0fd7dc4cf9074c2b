import type { ReactNode } from 'react'

export default function HomePage({ children }: { readonly children: ReactNode }) {
  return children
}
