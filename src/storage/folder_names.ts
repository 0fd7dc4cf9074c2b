/**
 * What a folder can contain, apart from preferences and secure texts. Add new places here, so that they are deleted with
 * the folder.
 */
export const folderContent = {
  databases: ['data', 'logs', 'live_view_logs'],
  caches: ['pictures', 'map'],
  /** Folders in the browser's private file system. */
  files: ['picture_uses'],
} as const

export type FolderPlace = (typeof folderContent)[keyof typeof folderContent][number]

/** The name of a place in a folder: a database, a browser cache, a preference, a secure text or a private file. */
export const nameInFolder = (folder: string, what: string): string => `user.${folder}.${what}`

/** Returns the folder to which a place belongs. Undefined if the place belongs to no user. */
export const findFolderOf = (place: string): string | undefined => /^user\.([^.]+)\./.exec(place)?.[1]
