import { useState } from 'react'
import styles from './country_flag.module.css'

const folder = '../../../node_modules/country-flag-icons/3x2'
const files = import.meta.glob<string>('../../../node_modules/country-flag-icons/3x2/*.svg', {
  eager: true,
  query: '?url&no-inline',
  import: 'default',
})

/** Flag of a country, loaded when it comes into view. If it can't be loaded, the country code is shown. */
export function CountryFlag({ country }: { readonly country: string }) {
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
