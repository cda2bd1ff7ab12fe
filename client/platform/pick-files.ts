export interface PickOptions {
  accept?: 'image/*' | 'video/*' | 'image/*,video/*'
  several?: boolean
  /** Phones open their camera directly. Other devices show the file picker. */
  camera?: boolean
}

/** Opens the device's file picker. Returns no files if the person cancels. */
export function pickFiles({ accept, several = false, camera = false }: PickOptions = {}): Promise<File[]> {
  return new Promise(resolve => {
    const input = document.createElement('input')
    input.type = 'file'
    input.multiple = several
    if (accept) input.accept = accept
    if (camera) input.setAttribute('capture', 'environment')
    input.onchange = () => answer([...(input.files ?? [])])
    input.oncancel = () => answer([])
    const answer = (files: File[]) => {
      input.remove()
      resolve(files)
    }
    // Some phones lose the chosen files if the input is not part of the page.
    input.hidden = true
    document.body.append(input)
    input.click()
  })
}
