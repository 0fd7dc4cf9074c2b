/** The launch screen, which is part of the HTML page. Call `release` when the first content is shown. */
export const LaunchScreen = {
  release(): void {
    document.getElementById('launch')?.remove()
  },
}
