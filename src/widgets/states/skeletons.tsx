import { ShaderProgressWidget } from './placeholders_and_shimmering_skeletons'
import styles from './skeletons.module.css'

/** Skeleton of the inbox. */
export function MessageCenterLoadingWidget() {
  return <Blocks heights={Array.from({ length: 12 }, () => '96px')} />
}

/** Skeleton of a heading, a photo and a text. */
export function PhotoAndTextSkeleton() {
  return <Blocks heights={['48px', 'photo', '216px']} />
}

function Blocks({ heights }: { readonly heights: readonly string[] }) {
  return (
    <div className={styles.blocks}>
      <ShaderProgressWidget>
        {heights.map((height, index) => (
          <div
            // biome-ignore lint/suspicious/noArrayIndexKey: blocks are all the same
            key={index}
            className={styles.block}
            style={height === 'photo' ? { aspectRatio: '16 / 9' } : { height }}
          />
        ))}
      </ShaderProgressWidget>
    </div>
  )
}
