/** Without one the device may still reach a service of its own, as while the app is tried out. */
export const hasNetwork = (): boolean => navigator.onLine !== false
