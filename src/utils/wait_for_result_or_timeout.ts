/** Resolves to the promise's value, or to undefined after a timeout. */
export function waitForResultOrTimeout<T>(promise: Promise<T>, timeoutMs: number): Promise<T | undefined> {
  return Promise.race([promise, new Promise<undefined>(resolve => setTimeout(resolve, timeoutMs))])
}
