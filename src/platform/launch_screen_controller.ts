/** The launch screen, which is part of the HTML page. Call `release` when the first content is shown. */
export const LaunchScreenController = {
  release(): void {
    document.getElementById('launch')?.remove()
  },
}
