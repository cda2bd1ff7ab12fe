import { definePage } from '#ui/navigation.tsx'

export const feedbackPage = definePage('feedback', () => import(`./feedback-page.tsx`))
