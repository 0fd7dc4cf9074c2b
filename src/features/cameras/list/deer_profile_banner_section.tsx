import { useLayoutEffect, useRef } from 'react'
import { useRouter } from '../../../kernel/page_context'
import { DeerProfileBanner, useAreDeerProfilesAvailable } from '../../../widgets/deer/deer_profile_banner'
import { deerProfileBannerTexts } from '../../../widgets/deer/deer_profile_banner_texts'
import { deerProfilesRoute } from '../../deer_profiles/deer_profiles_routes'
import styles from './deer_profile_banner_section.module.css'

/**
 * A banner above the list that opens the user's deer profiles. Reports its height, since the positions in the list
 * below depend on it.
 */
export function DeerProfileBannerSection({ onHeight }: { readonly onHeight: (px: number) => void }) {
  const router = useRouter()
  const hasProfiles = useAreDeerProfilesAvailable()
  const entry = useRef<HTMLElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the height depends on it
  useLayoutEffect(() => {
    const element = entry.current
    if (!element) return onHeight(0)
    const observer = new ResizeObserver(() => onHeight(element.offsetHeight))
    observer.observe(element)
    onHeight(element.offsetHeight)
    return () => observer.disconnect()
  }, [onHeight, hasProfiles])
  if (!hasProfiles) return null
  return (
    <section ref={entry} className={styles.entry} aria-label={deerProfileBannerTexts.title}>
      <DeerProfileBanner onOpen={() => void router.push(deerProfilesRoute, 'Home Screen')} />
    </section>
  )
}
