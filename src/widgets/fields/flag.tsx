import styles from './flag.module.css'

const folder = '../../../node_modules/country-flag-icons/3x2'
const files = import.meta.glob<string>('../../../node_modules/country-flag-icons/3x2/*.svg', {
  eager: true,
  query: '?url&no-inline',
  import: 'default',
})

/** The country's flag, fetched when it comes into sight. Until then, and offline, its two letters hold the place. */
export function Flag({ country }: { readonly country: string }) {
  return (
    <img
      className={styles.flag}
      src={files[`${folder}/${country}.svg`]}
      alt={country}
      aria-hidden="true"
      loading="lazy"
      width={32}
      height={24}
    />
  )
}
