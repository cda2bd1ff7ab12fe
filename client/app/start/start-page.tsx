const launchScreen = document.getElementById('launch')

/** Keeps showing the launch screen from index.html. */
export function StartPage() {
  return (
    <div
      ref={place => {
        if (launchScreen) place?.append(launchScreen)
      }}
    />
  )
}
