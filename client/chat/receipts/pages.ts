import type { Message } from '#im/sdk/types.ts'
import { definePage } from '#ui/navigation.tsx'

export const readersPage = definePage<{ message: Message }>('readers', () => import(`./readers-page.tsx`))
