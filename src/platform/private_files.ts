/**
 * Opens the browser's private file system. Resolves to undefined in private windows of Safari, and in web views before
 * version 109.
 */
export const openPrivateFiles = async (): Promise<FileSystemDirectoryHandle | undefined> =>
  navigator.storage?.getDirectory?.().catch(() => undefined)
