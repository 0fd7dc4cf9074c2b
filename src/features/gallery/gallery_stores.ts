import type { SecureStore } from '../../platform/secure_store'

/** The texts in which the gallery remembers what was seen and how much there is. */
export const galleryKeys = {
  /** Numbers of media by page. */
  counts: 'gallery_initial_page_counts',
  newCounts: 'new_image_count',
  lastSeen: 'last_seen_date',
  /** When each camera's media were last seen. */
  cameraLastSeen: 'camera_last_seen_map',
  sessionLastSeen: 'last_seen_session_date',
} as const

export async function clearGalleryMarks(texts: SecureStore): Promise<void> {
  await Promise.all(Object.values(galleryKeys).map(key => texts.write(key, undefined)))
}

/** A JSON object that was stored as a text. What can't be read counts as empty. */
export function parseRecord(text: string | undefined): Readonly<Record<string, unknown>> {
  try {
    const record: unknown = JSON.parse(text ?? '{}')
    return typeof record === 'object' && record !== null ? { ...record } : {}
  } catch {
    return {}
  }
}
