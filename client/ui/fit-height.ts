/** Makes the field as high as its text; from its `max-height` on, the text moves in it. */
export function fitHeight(field: HTMLTextAreaElement): void {
  field.style.height = 'auto'
  field.style.height = `${field.scrollHeight}px`
}
