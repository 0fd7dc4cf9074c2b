import 'react'

declare module 'react' {
  interface CSSProperties {
    /** Allows CSS variables in `style`. */
    [variable: `--${string}`]: string | number | undefined
  }
}
