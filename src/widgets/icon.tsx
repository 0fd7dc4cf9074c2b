interface IconProps {
  /** One of the drawn paths of `@mdi/js`. */
  readonly path: string
  readonly size?: number
  readonly className?: string | undefined
}

/** Takes the colour of the text around it. What it means is said by the control or text that it belongs to. */
export function Icon({ path, size = 24, className }: IconProps) {
  return (
    <svg viewBox="0 0 24 24" width={size} height={size} fill="currentColor" className={className} aria-hidden="true">
      <path d={path} />
    </svg>
  )
}
