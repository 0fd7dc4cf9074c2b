// Adds browser features that Node lacks in tests: `Temporal` and IndexedDB.
import 'temporal-polyfill/global'
import 'fake-indexeddb/auto'
import { vi } from 'vitest'

// The default timeout of `waitFor`, one second, is too short on a busy machine.
const { waitFor } = vi
vi.waitFor = (callback, options = 20_000) => waitFor(callback, options)
