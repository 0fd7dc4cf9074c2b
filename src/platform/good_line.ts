interface Connection extends EventTarget {
  readonly saveData?: boolean
  readonly effectiveType?: string
}

const connection = () => (globalThis.navigator as { readonly connection?: Connection } | undefined)?.connection

/** Whether the line brings large files soon. Browsers that don't tell of it are taken for having a good one. */
export const isLineGood = (): boolean => !connection()?.saveData && (connection()?.effectiveType ?? '4g') === '4g'

/** For what is large and has time. */
export async function goodLine(): Promise<void> {
  while (!isLineGood()) {
    await new Promise(resolve => connection()?.addEventListener('change', resolve, { once: true }))
  }
}
