import { definePage } from '#ui/navigation.tsx'

export const signInPage = definePage('sign-in', () => import('./sign-in-page.tsx'))
/** Closes with the phone number of a new account. */
export const registerPage = definePage<Record<never, never>, string>('register', () => import('./register-page.tsx'))
export const resetPasswordPage = definePage('reset-password', () => import('./reset-password-page.tsx'))
