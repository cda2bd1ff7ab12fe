const launchScreen = document.getElementById('launch')

/** Goes on showing the launch screen, which index.html brought along. */
export function StartPage() {
  return (
    <div
      ref={place => {
        if (launchScreen) place?.append(launchScreen)
      }}
    />
  )
}
