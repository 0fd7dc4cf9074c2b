import { useState } from 'react'
import styles from './flag.module.css'

const folder = '../../../node_modules/country-flag-icons/3x2'
const files = import.meta.glob<string>('../../../node_modules/country-flag-icons/3x2/*.svg', {
  eager: true,
  query: '?url&no-inline',
  import: 'default',
})

/** The country's flag, fetched when it comes into sight. Offline its two letters stand in its place. */
export function Flag({ country }: { readonly country: string }) {
  const [missing, setMissing] = useState<string>()
  if (missing === country) {
    return (
      <span className={styles.flag} aria-hidden="true">
        {country}
      </span>
    )
  }
  return (
    <img
      className={styles.flag}
      src={files[`${folder}/${country}.svg`]}
      alt=""
      loading="lazy"
      width={32}
      height={24}
      onError={() => setMissing(country)}
    />
  )
}
