// Adds browser features that Node lacks in tests: IndexedDB and, in some versions, `Temporal`.
import 'fake-indexeddb/auto'
import { installImplementation } from 'temporal-polyfill/shim'
import { vi } from 'vitest'

// Replaces a built-in `Temporal`, too: `vi.setSystemTime` doesn't change the current time that it returns.
installImplementation()

// The default timeout of `waitFor`, one second, is too short on a busy machine.
const { waitFor } = vi
vi.waitFor = (callback, options = 20_000) => waitFor(callback, options)

// Vitest passes the whole environment to the tests, also the settings for a web host.
for (const name of Object.keys(process.env)) if (name.startsWith('VITE_')) delete process.env[name]
