/** The picture that stands in the page before the app does. Whoever shows the first content takes it away. */
export const LaunchScreen = {
  release(): void {
    document.getElementById('launch')?.remove()
  },
}
