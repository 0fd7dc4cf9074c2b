import 'react'

declare module 'react' {
  interface CSSProperties {
    /** What a style sheet can only learn while the page is drawn. */
    [variable: `--${string}`]: string | number | undefined
  }
}
