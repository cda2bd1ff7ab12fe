export interface PickOptions {
  accept?: 'image/*' | 'video/*' | 'image/*,video/*'
  several?: boolean
  /** Phones open their camera at once; elsewhere the person picks a file. */
  camera?: boolean
}

/** The phone's own picker; no files when the person thought better of it. */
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
    // Some phones forget an input that is not part of the page, and its files with it.
    input.hidden = true
    document.body.append(input)
    input.click()
  })
}
