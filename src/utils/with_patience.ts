/** The answer, or undefined when it isn't there soon. */
export function withPatience<T>(answer: Promise<T>, patienceMs: number): Promise<T | undefined> {
  return Promise.race([answer, new Promise<undefined>(resolve => setTimeout(resolve, patienceMs))])
}
