import styles from './logo.module.css'

/** The logo: a lens between antlers. The launch screen in `index.html` contains the same drawing. */
export function Logo({ size }: { size: number }) {
  return (
    <svg viewBox="0 0 120 120" width={size} height={size} aria-hidden="true">
      <g fill="none" stroke="currentColor" strokeWidth="6" strokeLinecap="round" strokeLinejoin="round">
        <path d="M48 51C36 46 26 38 25 18M35 43 18 38M27 31 37 20M72 51c12-5 22-13 23-33M85 43l17-5M93 31 83 20" />
        <circle cx="60" cy="76" r="27" />
      </g>
      <circle cx="60" cy="76" r="13" fill="currentColor" />
      <circle cx="78" cy="94" r="4" fill="#d90003" />
    </svg>
  )
}

export function WordMark() {
  return <span className={styles.wordMark}>QUARROW</span>
}
