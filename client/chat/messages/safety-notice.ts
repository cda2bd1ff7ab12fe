import { stored } from '#platform/storage.ts'

const key = 'enable_safety_notice'

/** Whether a message that the content filter has blocked shows the reason. The user can turn this off. */
export const safetyNotice = {
  isOn: (): boolean => stored.text(key) !== 'false',
  set: (on: boolean): void => stored.setFlag(key, on),
}
