// What the tests' Node lacks of a browser: the new date types and the database.
import 'temporal-polyfill/global'
import 'fake-indexeddb/auto'
