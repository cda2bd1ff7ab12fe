import { definePage } from '#ui/navigation.tsx'

/** Closes with the phone number of the new account. */
export const registerPage = definePage<Record<never, never>, string>('register', () => import('./register-page.tsx'))
export const resetPasswordPage = definePage('reset-password', () => import('./reset-password-page.tsx'))
