/** Adjusts the field's height to its text. Above the `max-height` of its style, the text scrolls. */
export function fitHeight(field: HTMLTextAreaElement): void {
  field.style.height = 'auto'
  field.style.height = `${field.scrollHeight}px`
}
