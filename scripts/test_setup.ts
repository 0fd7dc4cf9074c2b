// What the tests' Node lacks of a browser: the new date types and the database.
import 'temporal-polyfill/global'
import 'fake-indexeddb/auto'
import { vi } from 'vitest'

// A second, which is the default, is short on a machine with much else to do.
const { waitFor } = vi
vi.waitFor = (callback, options = 20_000) => waitFor(callback, options)
