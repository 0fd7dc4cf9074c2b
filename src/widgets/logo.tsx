import styles from './logo.module.css'

/** The mark: a lens between antlers. The launch screen of the page draws the same. */
export function Logo({ size }: { size: number }) {
  return (
    <svg viewBox="0 0 120 120" width={size} height={size} aria-hidden="true">
      <g fill="none" stroke="#eee" strokeWidth="6" strokeLinecap="round" strokeLinejoin="round">
        <path d="M46 50C34 46 24 38 22 16M30 37 14 31M22 27 33 18M74 50c12-4 22-12 24-34M90 37l16-6M98 27 87 18" />
        <circle cx="60" cy="76" r="27" />
      </g>
      <circle cx="60" cy="76" r="13" fill="#d90003" />
      <circle cx="55" cy="71" r="4" fill="#fff" opacity=".8" />
    </svg>
  )
}

export function WordMark() {
  return <span className={styles.wordMark}>QUARROW</span>
}
